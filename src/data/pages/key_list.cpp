#include "data/pages/key_list.h"

#include "data/pages/page_builder.h"
#include "gui/draw2d/text_layout.h"

#include <string>

namespace Kovra
{
/// Texts "Keys.Move" and "Keys.Move.Sign"; those of the first two differ between keyboard and pad.
static constexpr const char *kRows[] = {"Move",
                                        "Look",
                                        "Sprint",
                                        "Crouch",
                                        "LieDown",
                                        "Vault",
                                        "Cover",
                                        "Aim",
                                        "Scope",
                                        "Fire",
                                        "Reload",
                                        "Weapons",
                                        "Throw",
                                        "Use",
                                        "Shoulder",
                                        "Binoculars",
                                        "Map"};

void AddKeyList(GUIObject &parent, f32 x, f32 y)
{
    constexpr f32 kRow = 30;
    constexpr f32 kSigns = 150;
    constexpr f32 kGap = 22;
    constexpr f32 kLabels = 250;
    constexpr f32 kBorder = 20;
    AddImage(
        parent,
        MakePlace(
            x - kBorder, y - kBorder, kSigns + kGap + kLabels + 2 * kBorder, std::size(kRows) * kRow + 2 * kBorder),
        Look::kPanel);
    for (u32 row = 0; row < std::size(kRows); ++row)
    {
        const f32 top = y + static_cast<f32>(row) * kRow;
        const std::string key = std::string("Keys.") + kRows[row];
        const Rect signs = MakePlace(x, top, kSigns, kRow);
        if (row < 2)
        {
            for (const bool isForPad : {false, true})
            {
                const std::string sign = key + (isForPad ? ".Pad" : ".Sign");
                const bool areChosen = row == 0 && !isForPad;
                TextElement &text = AddText(
                    parent, signs, areChosen ? nullptr : sign.c_str(), Look::kHintSize, Look::kBright, kTextRight);
                ShowForPad(text, isForPad);
                if (areChosen)
                {
                    FillFrom(text, "Profile.CMD.Control.Configuration.MoveKeys");
                }
            }
        }
        else
        {
            AddText(parent, signs, (key + ".Sign").c_str(), Look::kHintSize, Look::kBright, kTextRight);
        }
        AddText(parent, MakePlace(x + kSigns + kGap, top, kLabels, kRow), key.c_str(), Look::kHintSize, Look::kMuted);
    }
}
}
