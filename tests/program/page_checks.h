#pragma once

// Checks that the texts of a page are readable, in all languages and on all screens.

#include "gui/core/virtual_screen.h"
#include "gui/draw2d/button_glyphs.h"
#include "gui/draw2d/fonts.h"
#include "gui/elements/image_element.h"
#include "gui/elements/text_element.h"
#include "gui/gui.h"
#include "gui/widgets/gui_widget.h"
#include "resources/fonts/fonts.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace Kovra
{
template <class Visit>
static void VisitObjects(GUIObject &object, Visit &&visit)
{
    visit(object);
    for (GUIObject *child : object.GetOwnChildren())
    {
        VisitObjects(*child, visit);
    }
}

inline bool IsInside(const Rect &inner, const Rect &outer)
{
    const Rect wider = {outer.mMin - Vector2{0.5f, 0.5f}, outer.mMax + Vector2{0.5f, 0.5f}};
    return RectContains(wider, inner.mMin) && RectContains(wider, inner.mMax);
}

inline bool DoOverlap(const Rect &a, const Rect &b)
{
    return a.mMin.x < b.mMax.x && b.mMin.x < a.mMax.x && a.mMin.y < b.mMax.y && b.mMin.y < a.mMax.y;
}

/// Templates that a custom element uses for drawing appear elsewhere.
inline bool IsStamp(const GUIObject &object)
{
    return object.GetParent() && object.GetParent()->GetGUIObjectType() == GUIType::Custom;
}

/// Widgets show some texts and pictures only while they have the focus.
inline bool IsSeen(const GUIObject *object)
{
    const bool isElement = object && IsElementType(object->GetGUIObjectType());
    const GUIWidget *widget = isElement ? AsWidget(object->GetParent()) : nullptr;
    const bool isShownNow = !widget || object->mFlags & widget->GetState();
    return !object || (!object->IsHidden() && isShownNow && IsSeen(object->GetParent()));
}

inline void CheckLetters(const char16_t *text)
{
    constexpr char16_t kSizeCode = 0xE000;
    for (; *text; ++text)
    {
        const FontGlyph *glyph = FindGlyph(*GetSelectedFont(), *text).mGlyph;
        EXPECT_TRUE(*text == '\n' || *text == kSizeCode || IsButtonCode(*text) || (glyph && glyph->mCode == *text))
            << u32(*text);
    }
}

/// Returns true for bars, arrows and the like. Larger pictures are backgrounds.
inline bool IsSmallSign(GUIObject &object)
{
    const Vector2 size = GetRectSize(object.GetRect());
    return AsImage(&object) && size.x < GetScreenSize().x / 5 && size.y < GetScreenSize().y / 12;
}

/// Checks that each text of the page has all its letters, stays within its place and the screen, and doesn't overlap
/// others. coversSigns: texts may cover small pictures.
inline void CheckTexts(MenuPage &page, bool coversSigns = true)
{
    page.ReapplyVisibility();
    page.GUIObject::Update(0); // commands fill their texts
    FitPageToScreen(page);
    std::vector<std::pair<std::string, Rect>> taken, signs;
    VisitObjects(page,
                 [&](GUIObject &object)
                 {
                     if (!coversSigns && IsSmallSign(object) && !IsStamp(object) && IsSeen(&object))
                     {
                         signs.push_back({object.GetName(), object.GetRect()});
                     }
                     TextElement *text = AsText(&object);
                     if (!text || IsStamp(object) || (text->mTextKey == 0 && !text->GetShownText()))
                     {
                         return;
                     }
                     SCOPED_TRACE(object.GetName());
                     ASSERT_TRUE(text->GetShownText()) << "there is no text with its key";
                     const Rect covered = text->GetScreenRect();
                     CheckLetters(text->GetShownText());
                     EXPECT_TRUE(IsInside(covered, text->GetRect())) << "doesn't fit into its place";
                     EXPECT_TRUE(IsInside(covered, {{}, GetScreenSize()})) << "leaves the screen";
                     if (IsSeen(text))
                     {
                         for (const auto &[name, other] : taken)
                         {
                             EXPECT_FALSE(DoOverlap(covered, other)) << "lies over " << name;
                         }
                         taken.push_back({object.GetName(), covered});
                     }
                 });
    for (const auto &[name, sign] : signs)
    {
        for (const auto &[text, covered] : taken)
        {
            EXPECT_FALSE(DoOverlap(sign, covered)) << text << " lies over " << name;
        }
    }
}
}
