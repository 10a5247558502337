#pragma once

// Pages in the menus' look, from the GUI's own objects.
//
//     PageBuilder page("OptionsPage");
//     page.ShowBackdrop();
//     AddHeading(page.GetBody(), "Options.Heading");
//     AddMenu(page.GetBody(), {{.mKey = "Options.Display", .mPage = "DisplayPage"}, {"Options.Reset", "A.Command"}});
//     page.AllowGoingBack();
//     page.AddHints(true);
//     page.Write(data, Names::kOptionsPagesFile);
//
// Places count from the corner of the parent, in the units of look.h. Texts are named by their key in
// data/texts/menu_texts.cpp; tests/program/pages_test.cpp sees that each fits its place in every language.

#include "data/pages/look.h"
#include "gui/core/menu_page.h"
#include "gui/draw2d/text_layout.h"
#include "gui/elements/image_element.h"
#include "gui/elements/text_element.h"
#include "gui/widgets/button.h"
#include "gui/widgets/group.h"
#include "gui/widgets/list_box.h"

#include <initializer_list>
#include <vector>

namespace Kovra
{
class DataSet;

/// What an input does on a page, told at its lower edge. For going back a command is only needed where the page doesn't
/// allow it, and then a click alone runs it.
struct KeyHint
{
    const char *mLabel;
    u32 mInput;                       // one of GUIInputFlags: accept, back, or one of those below
    const char *mCommand = nullptr;   // runs then, wherever the focus is; a click on the hint runs it, too
    const char *mShownWhen = nullptr; // a command that answers 1; null: always
};

// Inputs that pages may give a meaning.
inline constexpr u32 kInputX = 0x20;         // F1
inline constexpr u32 kInputY = 0x40;         // F2
inline constexpr u32 kInputStart = 0x200;    // F5
inline constexpr u32 kInputPrevious = 0x400; // left shoulder, Page Up
inline constexpr u32 kInputNext = 0x800;     // right shoulder, Page Down

/// A page that fades in and out, and fits screens of every shape.
class PageBuilder
{
public:
    explicit PageBuilder(const char *name);

    MenuPage &GetPage() { return mPage; }
    /// As large as the page, in the middle of the screen.
    Group &GetBody() { return mBody; }
    /// The same, but at the lower edge of a higher screen.
    Group &GetFooter() { return mFooter; }

    void ShowBackdrop();
    /// The music of the menus begins with this page, unless it plays already.
    void PlayMusic();
    /// Escape and the pad's B lead back to the page whose button has opened this one.
    void AllowGoingBack();
    /// The keys or the pad's buttons that select and go back, and what else they do here. At last: whoever points at
    /// a hint comes back to the widget that has the focus first. select: what selecting does; null: nothing.
    void AddHints(bool canGoBack, std::initializer_list<KeyHint> more = {}, const char *select = "Hint.Select");

    void Write(DataSet &data, const char *file);

private:
    void AddHint(f32 x, const KeyHint &hint);

    MenuPage mPage;
    Group &mBody;
    Group &mFooter;
};

/// The command that prints what the player has chosen on the page of difficulties.
inline constexpr char kPrintDifficulty[] = "Profile.CMD.GetActiveDifficultyString";

constexpr Rect MakePlace(f32 x, f32 y, f32 width, f32 height)
{
    return {{x, y}, {x + width, y + height}};
}

/// In the middle of the page's width.
constexpr Rect MakeCentredPlace(f32 y, f32 width, f32 height)
{
    return MakePlace((Look::kPageSize.x - width) / 2, y, width, height);
}

constexpr Vector4 WithAlpha(const Vector4 &colour, f32 alpha)
{
    return {colour.x, colour.y, colour.z, alpha};
}

/// Hands the object to its parent. Its name is the page's and its own, "Pause.Resume", and its id the hash of that.
/// Without a name it is numbered.
void AdoptObject(GUIObject &parent, GUIObject *object, const Rect &place, const char *name);

/// Of any class.
template <class Object>
Object &AddObject(GUIObject &parent, const Rect &place, const char *name = nullptr)
{
    Object *object = new Object;
    AdoptObject(parent, object, place, name);
    return *object;
}

// What is only seen

/// Without a texture an area of the colour.
ImageElement &AddImage(GUIObject &parent, const Rect &place, const Vector4 &colour, const char *texture = nullptr);
/// From the colour at the left to nothing at the right.
ImageElement &AddShade(GUIObject &parent, const Rect &place, const Vector4 &colour);
/// A thin line of the accent colour with a diamond in its middle.
void AddOrnament(GUIObject &parent, const Vector2 &middle, f32 width);

/// In the middle of its place's height; long ones wrap. `key`: null for one that a command fills. `flags`: TextFlags.
TextElement &AddText(GUIObject &parent, const Rect &place, const char *key, f32 size,
                     const Vector4 &colour = Look::kMuted, u32 flags = 0);
/// Above a menu, over a line at this height.
TextElement &AddHeading(GUIObject &parent, const char *key, f32 line = Look::kMenuTop - 30);

/// The fort at dusk, with drifting mist and flickering lamps.
void AddFortPicture(GUIObject &parent);

// What any object can do

void Animate(GUIObject &object, const char *animation);
/// Shown only while a console variable has this value.
void ShowWhen(GUIObject &object, const char *variable, const char *value);
/// The same for what a command answers. `argument`: null for none.
void ShowWhenAnswered(GUIObject &object, const char *command, const char *argument, const char *value);
/// Shown only while the player uses a pad, or only while he doesn't.
void ShowForPad(GUIObject &object, bool isForPad);
/// A text shows what the command prints.
void FillFrom(GUIObject &object, const char *command);

// What takes input

/// Runs a console command on one of GUIInputFlags. A click counts as kInputAccept.
void BindInput(Button &button, u32 input, const char *command, const char *argument = nullptr);
/// The command gets the number of the selected row.
void BindInput(ListBox &list, u32 input, const char *command);

/// Makes any widget a line of a menu: a label that lights up with the focus, over a plate that the pointer can hit.
/// right: where the label ends; 0: with the widget.
void AddFocusLabel(GUIWidget &widget, const char *key, bool isCentred = false, f32 right = 0);

struct MenuItem
{
    const char *mKey; // of its text; what follows the last dot is its name
    const char *mCommand = nullptr;
    const char *mArgument = nullptr;
    const char *mPage = nullptr; // that it leads to, and from which one can come back
    bool mIsBack = false;        // Escape and the pad's B press it, too
    bool mGoesBack = false;      // to where its page was opened from
};

Button &AddButton(GUIObject &parent, const Rect &place, const MenuItem &item, bool isCentred = false);

/// Buttons below each other at the left margin. The first has the focus when the page opens.
std::vector<GUIWidget *> AddMenu(GUIObject &parent, std::initializer_list<MenuItem> items, f32 top = Look::kMenuTop);
/// A heading, and a line above the menu's first that isn't always there. It has the focus first, so it is added before
/// the menu; the heading makes room for it. shownWhen: the value of the console variable with which it is there.
/// headingCommand: prints another heading.
GUIWidget &AddLineAbove(GUIObject &parent, const char *heading, const MenuItem &item, const char *variable,
                        bool shownWhen, const char *headingCommand = nullptr);
/// What a command prints, at the right end of a menu's line.
void AddChoice(GUIWidget &line, const char *command);

/// The focus goes through them with up and down, and round at the ends.
void LinkColumn(const std::vector<GUIWidget *> &widgets);
void PreferFocus(GUIWidget &widget);

/// An input that acts wherever the focus is.
void AddHotKey(GUIObject &parent, u32 input, const char *command);

// Lists

/// A part of each row. They stand side by side, from the left.
struct ListColumn
{
    const char *mCommand;               // prints what stands there
    f32 mWidth = 0;                     // 0: all that is left
    const char *mHeading = nullptr;     // above the list
    const char *mSortCommand = nullptr; // runs when the heading is clicked
    const char *mSign = nullptr;        // a texture in place of a text, shown while the command prints 1
    const char *mNote = nullptr;        // prints a second line, smaller
    u32 mTextFlags = 0;
    Vector4 mColour = Look::kMuted;
};

struct ListLook
{
    const char *mName;
    Rect mPlace;                   // of the rows in sight; a panel reaches a little further
    u32 mCapacity = 64;            // of all rows
    f32 mRowHeight = 34;           // the place should have room for whole rows
    const char *mChoose = nullptr; // runs for the row that is chosen
};

/// Rows that scroll. The commands of the columns get a row's number, from 0 on; a row is there while one of them
/// succeeds. Further inputs: BindInput; what else a row shows: ListBox::GetTemplate.
ListBox &AddList(GUIObject &parent, const ListLook &look, std::initializer_list<ListColumn> columns);

/// In each row of players, at x: whether he is muted, speaks or hosts. The command calls ShowSignOf.
void AddPlayerSigns(ListBox &list, f32 x, const char *command);

/// What players write to each other, the newest at the bottom. So many rows of text fit the place; long texts take up
/// to three of them.
ListBox &AddChatLines(GUIObject &parent, const Rect &place, u32 rows, f32 size, const Vector4 &colour);
}
