// "Fonts\buttons.asr": the signs of buttons that stand in texts, and the arrow of the pointer.

#include "data/data_set.h"
#include "data/fonts/painting.h"
#include "data/fonts/typeface.h"
#include "gui/draw2d/button_signs.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/data_names.h"
#include "resources/textures/tiles.h"

#include <algorithm>
#include <iterator>

namespace Kovra
{
// A sign is 32 pixels high in a text of size 1, whose lines have 40. It is painted three times as large.
static constexpr u32 kSignSize = 32;
static constexpr u32 kTexelsPerPixel = 3;
static constexpr u32 kSignTexels = kSignSize * kTexelsPerPixel;
static constexpr u32 kSignsInRow = 5;

namespace
{
/// One colour over those before it. Strokes and letters are as for a pen, in a square of 1000.
struct Layer
{
    u32 mColour; // RGB
    const char *mStrokes;
    const char16_t *mLetters = u"";
    f32 mLetterSize = 0.62f;
    f32 mMiddle = 500; // of the letters, from below
};

struct Picture
{
    const char *mTile;
    Layer mLayers[4];
};
}

static constexpr u32 kDark = 0x24282B;
static constexpr u32 kRim = 0x8E9498;
static constexpr u32 kLight = 0xE6E3DA;
static constexpr u32 kGlow = 0xF2C14E;

static constexpr char kDisc[] = "D500 500 440 440";
static constexpr char kInnerDisc[] = "D500 500 392 392";
static constexpr char kShoulder[] = "R30 230 970 770 170";
static constexpr char kInnerShoulder[] = "R78 278 922 722 126";
static constexpr char kTrigger[] = "R90 120 910 880 290";
static constexpr char kInnerTrigger[] = "R138 168 862 832 246";
static constexpr char kCross[] = "R340 60 660 940 70 R60 340 940 660 70";
static constexpr char kInnerCross[] = "R386 106 614 894 36 R106 386 894 614 36";
static constexpr char kMouse[] = "R210 50 790 950 290";
static constexpr char kInnerMouse[] = "R258 98 742 902 242";
static constexpr char kMouseSeams[] = "W56 M258 560 L742 560 M500 560 L500 902";
static constexpr char kWheel[] = "R446 620 554 830 54";

static const Picture kPictures[] = {
    {GetPadButtonTile(kPadA), {{kRim, kDisc}, {kDark, kInnerDisc}, {0x86C166, "", u"A"}}},
    {GetPadButtonTile(kPadB), {{kRim, kDisc}, {kDark, kInnerDisc}, {0xE0665A, "", u"B"}}},
    {GetPadButtonTile(kPadX), {{kRim, kDisc}, {kDark, kInnerDisc}, {0x6C9FE0, "", u"X"}}},
    {GetPadButtonTile(kPadY), {{kRim, kDisc}, {kDark, kInnerDisc}, {kGlow, "", u"Y"}}},
    {GetPadButtonTile(kPadA, true),
     {{kRim, kDisc}, {kDark, kInnerDisc}, {0x6C9FE0, "W90 M330 330 L670 670 M330 670 L670 330"}}},
    {GetPadButtonTile(kPadB, true), {{kRim, kDisc}, {kDark, kInnerDisc}, {0xE0665A, "W90 E500 500 195 195 0 360"}}},
    {GetPadButtonTile(kPadX, true),
     {{kRim, kDisc}, {kDark, kInnerDisc}, {0xD98BC0, "R310 310 690 690 20"}, {kDark, "R385 385 615 615 10"}}},
    {GetPadButtonTile(kPadY, true),
     {{kRim, kDisc}, {kDark, kInnerDisc}, {0x86C166, "F500 760 250 330 750 330"}, {kDark, "F500 610 380 405 620 405"}}},
    {GetPadButtonTile(kPadUp), {{kRim, kCross}, {kDark, kInnerCross}, {kLight, "R386 614 614 894 36"}}},
    {GetPadButtonTile(kPadDown), {{kRim, kCross}, {kDark, kInnerCross}, {kLight, "R386 106 614 386 36"}}},
    {GetPadButtonTile(kPadLeft), {{kRim, kCross}, {kDark, kInnerCross}, {kLight, "R106 386 386 614 36"}}},
    {GetPadButtonTile(kPadRight), {{kRim, kCross}, {kDark, kInnerCross}, {kLight, "R614 386 894 614 36"}}},
    {GetPadButtonTile(kPadStart), {{kRim, kDisc}, {kDark, kInnerDisc}, {kLight, "F400 310 690 500 400 690"}}},
    {GetPadButtonTile(kPadBack), {{kRim, kDisc}, {kDark, kInnerDisc}, {kLight, "F600 310 310 500 600 690"}}},
    {GetPadButtonTile(kPadLeftShoulder), {{kRim, kShoulder}, {kDark, kInnerShoulder}, {kLight, "", u"LB", 0.46f}}},
    {GetPadButtonTile(kPadRightShoulder), {{kRim, kShoulder}, {kDark, kInnerShoulder}, {kLight, "", u"RB", 0.46f}}},
    {GetPadButtonTile(kPadLeftTrigger), {{kRim, kTrigger}, {kDark, kInnerTrigger}, {kLight, "", u"LT", 0.5f}}},
    {GetPadButtonTile(kPadRightTrigger), {{kRim, kTrigger}, {kDark, kInnerTrigger}, {kLight, "", u"RT", 0.5f}}},
    {GetPadButtonTile(kPadLeftStick),
     {{kRim, kDisc}, {kDark, kInnerDisc}, {kLight, "D500 500 270 270"}, {kDark, "", u"L", 0.44f}}},
    {GetPadButtonTile(kPadRightStick),
     {{kRim, kDisc}, {kDark, kInnerDisc}, {kLight, "D500 500 270 270"}, {kDark, "", u"R", 0.44f}}},
    {GetPadButtonTile(kPadLeftStickUp),
     {{kRim, kDisc}, {kDark, kInnerDisc}, {kRim, "W50 E500 500 270 270 0 360"}, {kLight, "", u"L", 0.44f}}},
    {GetPadButtonTile(kPadRightStickUp),
     {{kRim, kDisc}, {kDark, kInnerDisc}, {kRim, "W50 E500 500 270 270 0 360"}, {kLight, "", u"R", 0.44f}}},
    {kDirectionsTile, {{kRim, kCross}, {kLight, kInnerCross}}},
    {GetMouseTile(kMouseButton1),
     {{kRim, kMouse},
      {kDark, kInnerMouse},
      {kGlow, "F500 588 500 902 437 894 379 870 329 831 290 781 266 723 258 660 258 588"},
      {kRim, kMouseSeams}}},
    {GetMouseTile(kMouseButton2),
     {{kRim, kMouse},
      {kDark, kInnerMouse},
      {kGlow, "F500 588 500 902 563 894 621 870 671 831 710 781 734 723 742 660 742 588"},
      {kRim, kMouseSeams}}},
    {GetMouseTile(kMouseButton3), {{kRim, kMouse}, {kDark, kInnerMouse}, {kRim, kMouseSeams}, {kGlow, kWheel}}},
    {kMouseWheelTile,
     {{kRim, kMouse},
      {kDark, kInnerMouse},
      {kLight, kWheel},
      {kLight, "F500 480 400 380 600 380 F500 160 400 260 600 260"}}},
    {kMouseTile, {{kRim, kMouse}, {kDark, kInnerMouse}, {kRim, kMouseSeams}}},
    {kPadTile,
     {{kRim, "R60 300 940 760 220 D210 330 150 150 D790 330 150 150"}, {kDark, "D330 540 90 90 D670 540 90 90"}}},
    {kKeyboardTile,
     {{kRim, "R30 230 970 770 90"},
      {kDark,
       "R110 600 230 700 20 R270 600 390 700 20 R430 600 550 700 20 R590 600 710 700 20 "
       "R750 600 890 700 20 R110 450 270 550 20 R310 450 430 550 20 R470 450 590 550 20 "
       "R630 450 890 550 20 R250 300 750 400 20"}}},
    {kKeyPlateTile, {{kRim, "R0 60 1000 940 150"}, {kDark, "R48 108 952 892 110"}}},
};

static constexpr Layer kArrow[] = {
    {0x101214, "F110 890 110 230 270 380 370 140 500 196 400 430 600 430"},
    {kLight, "F152 790 152 320 288 446 394 196 444 218 338 470 494 470"},
};

static void PaintLayer(Painting &painting, const Layer &layer, const std::vector<Letter> &typeface, u32 left, u32 top,
                       u32 size)
{
    const Pen pen = {86, 86, 0};
    PenDrawing drawing;
    DrawWithPen(drawing, pen, layer.mStrokes ? layer.mStrokes : "");
    f32 width = 0;
    const auto find = [&typeface](char16_t code) -> const Letter &
    { return *std::find_if(typeface.begin(), typeface.end(), [code](const Letter &l) { return l.mCode == code; }); };
    for (const char16_t *c = layer.mLetters; *c; ++c)
    {
        width += find(*c).mAdvance * layer.mLetterSize;
    }
    f32 x = 500 - width / 2;
    for (const char16_t *c = layer.mLetters; *c; ++c)
    {
        AddDrawing(
            drawing, find(*c).mDrawing, layer.mLetterSize, x, layer.mMiddle - kCapitalHeight / 2 * layer.mLetterSize);
        x += find(*c).mAdvance * layer.mLetterSize;
    }
    painting.Draw(drawing, MakePaint(layer.mColour), left, top, size);
}

void AddButtonPictures(DataSet &data)
{
    static constexpr char kTexture[] = "\\fonts\\buttons.dds";
    const std::vector<Letter> typeface = DrawTypeface();
    ChunkFileWriter &file = data.File("Fonts\\buttons.asr");

    const u32 rows = (static_cast<u32>(std::size(kPictures)) + kSignsInRow - 1) / kSignsInRow;
    Painting signs(kSignsInRow * kSignTexels, rows * kSignTexels);
    std::vector<TextureTileData> tiles;
    for (const Picture &picture : kPictures)
    {
        const u32 place = static_cast<u32>(tiles.size());
        const u32 column = place % kSignsInRow;
        const u32 row = place / kSignsInRow;
        for (const Layer &layer : picture.mLayers)
        {
            PaintLayer(signs, layer, typeface, column * kSignTexels, row * kSignTexels, kSignTexels);
        }
        tiles.push_back({picture.mTile,
                         static_cast<f32>(column * kSignSize),
                         static_cast<f32>(row * kSignSize),
                         static_cast<f32>((column + 1) * kSignSize),
                         static_cast<f32>((row + 1) * kSignSize)});
    }
    signs.Write(file, kTexture);
    WriteTextureTileChunk(file, kTexture, kSignsInRow * kSignSize, static_cast<f32>(rows * kSignSize), tiles);

    Painting arrow(64, 64);
    for (const Layer &layer : kArrow)
    {
        PaintLayer(arrow, layer, typeface, 0, 0, 64);
    }
    arrow.Write(file, Names::kPointerTexture);
}
}
