#include "data/pages/page_builder.h"
#include "frontend/match/page_names.h"
#include "gui/elements/path_element.h"

#include <algorithm>
#include <string>

namespace Kovra
{
static constexpr f32 kBorder = 14; // of the panel around the rows
static constexpr f32 kHeadings = 32;
static constexpr f32 kScrollbar = 6; // width

static void LightUpWhenSelected(GUIObject &object, const Vector4 &colour)
{
    object.AddProperty(kStateHighlighted, GUIPropertyType::Colour)->SetVector4(colour);
}

/// The scrollbar to the right of the rows, hidden while all of them are visible.
static void AddScrollbar(ListBox &list)
{
    constexpr f32 kThumb = 42;
    const Vector2 size = GetRectSize(list.mDesignRect);
    PathElement &track = AddObject<PathElement>(list, MakePlace(size.x + 4, 0, kScrollbar, size.y));
    const Vector2 ends[] = {{0, kThumb / 2}, {0, size.y - kThumb / 2}};
    BuildCurveThrough(track.mCurve, ends);
    AddImage(track, MakePlace(0, 0, kScrollbar, kThumb), Look::kAccent);
    list.mControls.mScrollbarId = track.GetId();
}

static void AddColumnHeading(GUIObject &parent, const Rect &place, const ListColumn &column, const ListBox &list)
{
    if (!column.mSortCommand)
    {
        AddText(parent, place, column.mHeading, Look::kHintSize, Look::kMuted, column.mTextFlags);
        return;
    }
    Button &button = AddObject<Button>(parent, place);
    button.mButtonFlags = 0;
    button.mNeighbours[GUIWidget::Down] = list.GetId();
    BindInput(button, kInputAccept, column.mSortCommand);
    const Rect whole = {{}, GetRectSize(place)};
    Animate(AddText(button, whole, column.mHeading, Look::kHintSize, Look::kMuted, column.mTextFlags),
            Look::kFocusColour);
}

static void AddRowText(ListBox &list, const Rect &place, const char *command, f32 size, const ListColumn &column)
{
    TextElement &text = AddText(list.GetTemplate(0), place, nullptr, size, column.mColour, column.mTextFlags);
    text.mTextFlags &= ~u32(kTextWrap); // long texts are cut off
    LightUpWhenSelected(text, Look::kAccent);
    list.mContentCommands.SetCommand(text.GetId(), command);
}

static void AddColumn(ListBox &list, f32 x, f32 width, const ListColumn &column)
{
    constexpr f32 kGap = 12; // before the next column
    constexpr f32 kNotePart = 0.42f;
    const f32 height = GetRectHeight(list.GetTemplate(0).mDesignRect);
    if (column.mSign)
    {
        const f32 size = std::min(width, height) * 0.45f;
        const Rect place = MakePlace(x + (width - kGap - size) / 2, (height - size) / 2, size, size);
        const ImageElement &sign = AddImage(list.GetTemplate(0), place, column.mColour, column.mSign);
        list.mVisibilityCommands.SetCommand(sign.GetId(), column.mCommand);
        return;
    }
    const f32 textHeight = column.mNote ? height * (1 - kNotePart) : height;
    AddRowText(list, MakePlace(x, 0, width - kGap, textHeight), column.mCommand, Look::kHintSize, column);
    if (column.mNote)
    {
        ListColumn note = column;
        note.mColour = Look::kMuted;
        const Rect place = MakePlace(x, textHeight - 4, width - kGap, height * kNotePart);
        AddRowText(list, place, column.mNote, 0.5f, note);
    }
}

ListBox &AddList(GUIObject &parent, const ListLook &look, std::initializer_list<ListColumn> columns)
{
    constexpr f32 kInset = 12;  // of a row's contents
    constexpr f32 kLine = 1.7f; // at least one pixel even on a screen 800 wide
    const bool hasHeadings = std::ranges::any_of(columns, [](const ListColumn &column) { return column.mHeading; });
    const Vector2 border = {kBorder, kBorder};
    const Rect panel = {look.mPlace.mMin - border - Vector2{0, hasHeadings ? kHeadings : 0},
                        look.mPlace.mMax + border + Vector2{kScrollbar, 0}};
    AddImage(parent, panel, Look::kPanel);

    ListBox &list = AddObject<ListBox>(parent, look.mPlace, look.mName);
    list.mEntryCapacity = look.mCapacity;
    if (look.mChoose)
    {
        BindInput(list, kInputAccept, look.mChoose);
    }
    const f32 width = GetRectWidth(look.mPlace);
    ListBoxEntry &row = list.GetTemplate(0);
    row.SetDesignRect({{}, {width, look.mRowHeight}});
    LightUpWhenSelected(AddImage(row, {{}, {width, look.mRowHeight - kLine}}, {}), WithAlpha(Look::kAccent, 0.2f));
    AddImage(row, MakePlace(0, look.mRowHeight - kLine, width, kLine), WithAlpha(Look::kMuted, 0.16f));

    f32 x = kInset;
    for (const ListColumn &column : columns)
    {
        const f32 columnWidth = column.mWidth != 0 ? column.mWidth : width - x;
        if (column.mHeading)
        {
            const Vector2 corner = look.mPlace.mMin + Vector2{x, -kHeadings};
            AddColumnHeading(parent, MakePlace(corner.x, corner.y, columnWidth - kInset, kHeadings), column, list);
        }
        AddColumn(list, x, columnWidth, column);
        x += columnWidth;
    }
    for (GUIObject *part : row.GetOwnChildren())
    {
        static_cast<GUIElement *>(part)->mClipToParent = true;
    }
    AddScrollbar(list);
    return list;
}

void AddPlayerSigns(ListBox &list, f32 x, const char *command)
{
    constexpr f32 kSize = 22;
    ListBoxEntry &row = list.GetTemplate(0);
    const f32 y = (GetRectHeight(row.mDesignRect) - kSize) / 2;
    ImageElement &sign = AddImage(row, MakePlace(x, y, kSize, kSize), Look::kWhite);
    sign.mClipToParent = true;
    list.mContentCommands.SetCommand(sign.GetId(), command);
}

ListBox &AddChatLines(GUIObject &parent, const Rect &place, u32 rows, f32 size, const Vector4 &colour,
                      const Vector4 &ground)
{
    constexpr u32 kMostRows = 3;    // rows for one text
    constexpr f32 kLineHeight = 40; // of the font at size 1
    const Vector2 whole = GetRectSize(place);
    const f32 rowHeight = whole.y / static_cast<f32>(rows);
    const f32 margin = ground.w > 0 ? 8 : 0;
    ListBox &list = AddObject<ListBox>(parent, place, MatchNames::kChatLines);
    list.mFocusable = false;
    list.mDirection = {0, -1};
    list.mEntryCapacity = rows;
    list.mListFlags = ListBox::RefreshesAlways | ListBox::SelectsNone;
    SetBindingName(list.mTemplateCommand, "Frontend.Lobby.Chat.EntryTemplate");
    for (u32 i = 0; i < kMostRows; ++i)
    {
        ListBoxEntry &entry = i == 0 ? list.GetTemplate(0) : *list.AddTemplate();
        const f32 height = rowHeight * static_cast<f32>(i + 1);
        entry.SetName((std::string(list.GetName()) + std::to_string(i)).c_str());
        entry.SetDesignRect(MakePlace(0, whole.y - height, whole.x, height));
        if (ground.w > 0)
        {
            AddImage(entry, {{}, {whole.x, height}}, ground).mClipToParent = true; // lines scroll out of the list
        }
        TextElement &text = AddText(entry, {{margin, 0}, {whole.x - margin, height}}, nullptr, size, colour);
        text.SetName("Text_1"); // used to measure its lines
        text.mClipToParent = true;
        text.mLineSpacing = rowHeight / (kLineHeight * size);
        list.mContentCommands.SetCommand(text.GetId(), "Multiplayer.GetSpamMessageByIndex");
    }
    return list;
}
}
