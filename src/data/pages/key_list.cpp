#include "data/pages/key_list.h"

#include "data/pages/page_builder.h"
#include "gui/draw2d/text_layout.h"

#include <string>

namespace Kovra
{
namespace
{
enum class Games
{
    All,
    Missions,
    Matches,
    WithOthers
};

/// Has the texts "Keys.Move" and "Keys.Move.Sign". Those of the first two differ between keyboard and pad.
struct KeyRow
{
    const char *mName;
    Games mGames = Games::All;
    bool mSharesPlace = false; // with the row before; only one of the two is visible
    bool mNeedsKeyboard = false;
};
}

static constexpr KeyRow kRows[] = {{"Move"},
                                   {"Look"},
                                   {"Sprint"},
                                   {"Crouch"},
                                   {"LieDown"},
                                   {"Vault"},
                                   {"Cover"},
                                   {"Aim"},
                                   {"Scope"},
                                   {"Fire"},
                                   {"Reload"},
                                   {"Weapons"},
                                   {"Throw"},
                                   {"NextItem"},
                                   {"Use"},
                                   {"Shoulder"},
                                   {"Binoculars"},
                                   {"Map", Games::Missions},
                                   {"Scores", Games::Matches, true},
                                   {"Talk", Games::WithOthers},
                                   {"Chat", Games::WithOthers, false, true}};
static constexpr f32 kRow = 26;
static constexpr f32 kSigns = 180;
static constexpr f32 kGap = 22;
static constexpr f32 kLabels = 250;

static void ShowIn(GUIObject &object, Games games)
{
    if (games == Games::WithOthers)
    {
        ShowWhenAnswered(object, "Network.Lobby.IsNull", nullptr, "0");
    }
    else if (games != Games::All)
    {
        ShowWhenAnswered(object, "Dravik2.Multiplayer.IsMatch", nullptr, games == Games::Matches ? "1" : "0");
    }
}

/// Adds signs for the keyboard and for the pad, of which one is visible.
static void AddMovementSigns(GUIObject &parent, const Rect &place, const std::string &key, bool areChosen)
{
    for (const bool isForPad : {false, true})
    {
        const std::string sign = key + (isForPad ? ".Pad" : ".Sign");
        const bool areKeys = areChosen && !isForPad;
        TextElement &text =
            AddText(parent, place, areKeys ? nullptr : sign.c_str(), Look::kHintSize, Look::kBright, kTextRight);
        ShowForPad(text, isForPad);
        if (areKeys)
        {
            FillFrom(text, "Profile.CMD.Control.Configuration.MoveKeys");
        }
    }
}

void AddKeyList(GUIObject &parent, f32 x, f32 y)
{
    constexpr f32 kBorder = 20;
    constexpr f32 kWidth = kSigns + kGap + kLabels + 2 * kBorder;
    constexpr u32 kRowsAlone = 18, kRowsWithOthers = 2; // added below in multiplayer
    const f32 height = kRowsAlone * kRow + 2 * kBorder;
    AddImage(parent, MakePlace(x - kBorder, y - kBorder, kWidth, height), Look::kPanel);
    ShowIn(AddImage(parent, MakePlace(x - kBorder, y - kBorder + height, kWidth, kRowsWithOthers * kRow), Look::kPanel),
           Games::WithOthers);
    f32 top = y;
    for (u32 row = 0; row < std::size(kRows); ++row)
    {
        const std::string key = std::string("Keys.") + kRows[row].mName;
        top -= kRows[row].mSharesPlace ? kRow : 0;
        Group &line = AddObject<Group>(parent, {{}, Look::kPageSize});
        ShowIn(line, kRows[row].mGames);
        if (kRows[row].mNeedsKeyboard)
        {
            ShowForPad(line, false);
        }
        const Rect signs = MakePlace(x, top, kSigns, kRow);
        if (row < 2)
        {
            AddMovementSigns(line, signs, key, row == 0);
        }
        else
        {
            AddText(line, signs, (key + ".Sign").c_str(), Look::kHintSize, Look::kBright, kTextRight);
        }
        AddText(line, MakePlace(x + kSigns + kGap, top, kLabels, kRow), key.c_str(), Look::kHintSize, Look::kMuted);
        top += kRow;
    }
}
}
