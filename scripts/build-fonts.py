"""Builds the files in assets/fonts from the static fonts that Google Fonts publishes.

Needed only when a font is replaced or updated:

    npm pack @expo-google-fonts/rubik @expo-google-fonts/caveat @expo-google-fonts/nunito
    (unpack each into a folder of its own name: rubik, caveat, nunito)
    python3 scripts/build-fonts.py FOLDER     (needs fontTools and brotli)

The app writes Russian, English and Spanish, so the files keep the Latin and Cyrillic scripts and
general signs. Rubik becomes one file with every weight from 400 to 900.
"""

import sys
from pathlib import Path

from fontTools import subset, varLib
from fontTools.designspaceLib import AxisDescriptor, DesignSpaceDocument, SourceDescriptor
from fontTools.ttLib import TTFont
from fontTools.varLib import instancer

SCRIPTS = [
    (0x20, 0x24F),  # Latin
    (0x2B0, 0x36F),  # accents
    (0x400, 0x52F),  # Cyrillic
    (0x1E00, 0x1EFF),
    (0x2000, 0x23FF),  # dashes, quotes, currencies, arrows, mathematics
    (0x25CC, 0x25CC),
    (0xFEFF, 0xFEFF),
    (0xFFFD, 0xFFFD),
]

# A smaller set for the note editor's page, which embeds its font.
PAGE_SIGNS = [
    (0x20, 0x17F),
    (0x300, 0x304),
    (0x400, 0x45F),
    (0x490, 0x493),
    (0x2010, 0x203A),
    (0x20AC, 0x20BD),
    (0x2116, 0x2122),
    (0x2190, 0x2193),
    (0x2212, 0x2212),
    (0xFFFD, 0xFFFD),
]

# Position of each weight on Rubik's design axis, from its lightest (0) to its heaviest (1000) master.
RUBIK_WEIGHTS = {300: 0, 400: 187.5, 500: 406.25, 600: 512.5, 700: 625, 800: 812.5, 900: 1000}

# OpenType features that differ between the files and that the app doesn't use.
LEFT_OUT = {"aalt", "rvrn"}


def cut(folder: Path, name: str) -> TTFont:
    (file,) = folder.glob(f"{name}/*.ttf")
    font = TTFont(file)
    features = {
        record.FeatureTag
        for table in ("GSUB", "GPOS")
        if table in font
        for record in font[table].table.FeatureList.FeatureRecord
    }
    options = subset.Options()
    options.layout_features = sorted(features - LEFT_OUT)
    options.name_IDs = ["*"]
    options.notdef_outline = True
    options.drop_tables += ["STAT", "GlyphOrder"]
    subsetter = subset.Subsetter(options)
    subsetter.populate(unicodes=[code for first, last in SCRIPTS for code in range(first, last + 1)])
    subsetter.subset(font)
    return font


def rubik(folder: Path) -> TTFont:
    design = DesignSpaceDocument()
    axis = AxisDescriptor(tag="wght", name="Weight", minimum=300, default=300, maximum=900)
    axis.map = list(RUBIK_WEIGHTS.items())
    design.addAxis(axis)
    for name, location in (("300Light", 0), ("900Black", 1000)):
        design.addSource(
            SourceDescriptor(
                font=cut(folder, name), name=name, familyName="Rubik", location={"Weight": location}
            )
        )
    font, _, _ = varLib.build(design)
    # Software without variable-font support shows the default weight, so it must be Regular, not Light.
    font = instancer.instantiateVariableFont(font, {"wght": (400, 400, 900)})
    font["OS/2"].usWeightClass = 400
    for record in list(font["name"].names):
        if record.nameID in (16, 17, 25):
            font["name"].removeNames(record.nameID)
        elif record.nameID in (1, 3, 4, 6):
            text = str(record).replace("Rubik Light", "Rubik").replace("Rubik-Light", "Rubik-Regular")
            record.string = text
    return font


def for_page(file: Path) -> TTFont:
    font = TTFont(file)
    options = subset.Options(flavor="woff2")
    options.layout_features = ["ccmp", "kern", "liga", "locl", "mark", "mkmk", "tnum"]
    subsetter = subset.Subsetter(options)
    subsetter.populate(unicodes=[code for first, last in PAGE_SIGNS for code in range(first, last + 1)])
    subsetter.subset(font)
    font.flavor = "woff2"
    return font


def main() -> None:
    packages = Path(sys.argv[1])
    target = Path(__file__).parent.parent / "assets" / "fonts"
    files = {
        "Rubik-VariableFont_wght.ttf": rubik(packages / "rubik"),
        "Caveat-Regular.ttf": cut(packages / "caveat", "400Regular"),
        "Caveat-SemiBold.ttf": cut(packages / "caveat", "600SemiBold"),
        "Plush-Trial-Medium.otf": cut(packages / "nunito", "800ExtraBold"),
    }
    for name, font in files.items():
        font.save(target / name)
        print(f"{name}  {(target / name).stat().st_size // 1024} KB")
    for_page(target / "Rubik-VariableFont_wght.ttf").save(target / "Rubik-Page.woff2")
    for package, licence in (("rubik", "Rubik"), ("caveat", "Caveat"), ("nunito", "Nunito")):
        text = (packages / package / "LICENSE_FONT").read_text()
        (target / f"{licence}-LICENSE.txt").write_text(text)


if __name__ == "__main__":
    main()
