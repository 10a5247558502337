#pragma once

// Builds pages in the menus' style from GUI objects.
//
//     PageBuilder page("OptionsPage");
//     page.ShowBackdrop();
//     AddHeading(page.GetBody(), "Options.Heading");
//     AddMenu(page.GetBody(), {{.mKey = "Options.Display", .mPage = "DisplayPage"}, {"Options.Reset", "A.Command"}});
//     page.AllowGoingBack();
//     page.AddHints(true);
//     page.Write(data, Names::kOptionsPagesFile);
//
// Places are relative to the parent's corner, in the units of look.h. Texts are named by their key in
// data/texts/menu_texts.cpp; tests/program/pages_test.cpp checks that each fits its place in every language.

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

/// A hint at the lower edge of a page for an input. Hints for going back only need a command if the page doesn't allow
/// it; the command then only runs on a click.
struct KeyHint
{
    const char *mLabel;
    u32 mInput;                       // one of GUIInputFlags: accept, back, or one of those below
    const char *mCommand = nullptr;   // runs on the input, wherever the focus is, and on a click on the hint
    const char *mShownWhen = nullptr; // shown while this command returns 1; null: always
};

// Inputs that a page can use freely.
inline constexpr u32 kInputX = 0x20;         // F1
inline constexpr u32 kInputY = 0x40;         // F2
inline constexpr u32 kInputStart = 0x200;    // F5
inline constexpr u32 kInputPrevious = 0x400; // left bumper, Page Up
inline constexpr u32 kInputNext = 0x800;     // right bumper, Page Down

/// A page that fades in and out, and fits all screen formats.
class PageBuilder
{
public:
    explicit PageBuilder(const char *name);

    MenuPage &GetPage() { return mPage; }
    /// As large as the page, centred on the screen.
    Group &GetBody() { return mBody; }
    /// As large as the page, at the lower edge of taller screens.
    Group &GetFooter() { return mFooter; }

    void ShowBackdrop();
    /// Starts the menu music when this page opens, unless it is already playing.
    void PlayMusic();
    /// Lets Escape and the gamepad's B return to the page from which this one was opened.
    void AllowGoingBack();
    /// Adds the hints for selecting and going back, and others. Call it last, so that the focus returns from a hint to
    /// the last widget first. select: label for selecting; null: no hint.
    void AddHints(bool canGoBack, std::initializer_list<KeyHint> more = {}, const char *select = "Hint.Select");

    void Write(DataSet &data, const char *file);

private:
    void AddHint(f32 x, const KeyHint &hint);

    MenuPage mPage;
    Group &mBody;
    Group &mFooter;
};

/// The command that prints the difficulty chosen by the player.
inline constexpr char kPrintDifficulty[] = "Profile.CMD.GetActiveDifficultyString";

constexpr Rect MakePlace(f32 x, f32 y, f32 width, f32 height)
{
    return {{x, y}, {x + width, y + height}};
}

/// Returns a place centred on the page's width.
constexpr Rect MakeCentredPlace(f32 y, f32 width, f32 height)
{
    return MakePlace((Look::kPageSize.x - width) / 2, y, width, height);
}

constexpr Vector4 WithAlpha(const Vector4 &colour, f32 alpha)
{
    return {colour.x, colour.y, colour.z, alpha};
}

/// Adds the object to its parent, which takes ownership. Its full name is the page's name and its own, such as
/// "Pause.Resume", and its id is the hash of that. Objects without a name are numbered.
void AdoptObject(GUIObject &parent, GUIObject *object, const Rect &place, const char *name);

/// Creates an object of any class.
template <class Object>
Object &AddObject(GUIObject &parent, const Rect &place, const char *name = nullptr)
{
    Object *object = new Object;
    AdoptObject(parent, object, place, name);
    return *object;
}

// Display elements

/// Without a texture: a plain area of this colour.
ImageElement &AddImage(GUIObject &parent, const Rect &place, const Vector4 &colour, const char *texture = nullptr);
/// Fades from the colour at the left to transparent at the right.
ImageElement &AddShade(GUIObject &parent, const Rect &place, const Vector4 &colour);
/// A thin line of the accent colour with a diamond in its middle.
void AddOrnament(GUIObject &parent, const Vector2 &middle, f32 width);

/// Vertically centred; long texts wrap. `key`: null if a command fills it. `flags`: TextFlags.
TextElement &AddText(GUIObject &parent, const Rect &place, const char *key, f32 size,
                     const Vector4 &colour = Look::kMuted, u32 flags = 0);
/// Adds a heading above a menu. line: height of the line below it.
TextElement &AddHeading(GUIObject &parent, const char *key, f32 line = Look::kMenuTop - 30);

/// The fort at dusk, with drifting mist and flickering lamps.
void AddFortPicture(GUIObject &parent);

// For all objects

void Animate(GUIObject &object, const char *animation);
/// Shows the object only while a console variable has this value.
void ShowWhen(GUIObject &object, const char *variable, const char *value);
/// Shows it only while a command returns this value. `argument`: null for none.
void ShowWhenAnswered(GUIObject &object, const char *command, const char *argument, const char *value);
/// Shows it only while the player uses a gamepad, or only while he doesn't.
void ShowForPad(GUIObject &object, bool isForPad);
/// Makes a text show what the command prints.
void FillFrom(GUIObject &object, const char *command);

// Input

/// Runs a console command on one of GUIInputFlags. A click counts as kInputAccept.
void BindInput(Button &button, u32 input, const char *command, const char *argument = nullptr);
/// The command gets the index of the selected row.
void BindInput(ListBox &list, u32 input, const char *command);

/// Turns a widget into a menu line: a label that lights up with the focus, over an area that the pointer can hit.
/// right: right end of the label; 0: the widget's.
void AddFocusLabel(GUIWidget &widget, const char *key, bool isCentred = false, f32 right = 0);

struct MenuItem
{
    const char *mKey; // key of its text; the part after the last dot is its name
    const char *mCommand = nullptr;
    const char *mArgument = nullptr;
    const char *mPage = nullptr; // page that it opens, and from which the player can return
    bool mIsBack = false;        // also pressed by Escape and the gamepad's B
    bool mGoesBack = false;      // returns to where its page was opened from
};

Button &AddButton(GUIObject &parent, const Rect &place, const MenuItem &item, bool isCentred = false);

/// Adds buttons below each other at the left margin. The first has the focus when the page opens.
std::vector<GUIWidget *> AddMenu(GUIObject &parent, std::initializer_list<MenuItem> items, f32 top = Look::kMenuTop);
/// Adds a heading, and a line above the menu that only shows while a console variable has the value shownWhen. Call it
/// before adding the menu, so that the line gets the focus first. The heading moves up to make room. headingCommand:
/// prints another heading.
GUIWidget &AddLineAbove(GUIObject &parent, const char *heading, const MenuItem &item, const char *variable,
                        bool shownWhen, const char *headingCommand = nullptr);
/// Shows what a command prints at the right end of a menu line.
void AddChoice(GUIWidget &line, const char *command);

/// Lets up and down move the focus through the widgets, and wrap round at the ends.
void LinkColumn(const std::vector<GUIWidget *> &widgets);
void PreferFocus(GUIWidget &widget);

/// Adds an input that works wherever the focus is.
void AddHotKey(GUIObject &parent, u32 input, const char *command);

// Lists

/// A part of each row. Columns are placed from left to right.
struct ListColumn
{
    const char *mCommand;               // prints its text
    f32 mWidth = 0;                     // 0: all remaining width
    const char *mHeading = nullptr;     // above the list
    const char *mSortCommand = nullptr; // runs when the heading is clicked
    const char *mSign = nullptr;        // a texture instead of a text, shown while the command prints 1
    const char *mNote = nullptr;        // prints a second line, smaller
    u32 mTextFlags = 0;
    Vector4 mColour = Look::kMuted;
};

struct ListLook
{
    const char *mName;
    Rect mPlace;                   // visible rows; the panel is slightly larger
    u32 mCapacity = 64;            // maximum number of rows
    f32 mRowHeight = 34;           // the height of the place should be a multiple of it
    const char *mChoose = nullptr; // runs for the selected row
};

/// A scrolling list. The columns' commands get a row's index, from 0; a row exists while one of them succeeds. Use
/// BindInput for more inputs, and ListBox::GetTemplate to add more to the rows.
ListBox &AddList(GUIObject &parent, const ListLook &look, std::initializer_list<ListColumn> columns);

/// Adds signs at x in each row of players: muted, speaking, host. The command calls ShowSignOf.
void AddPlayerSigns(ListBox &list, f32 x, const char *command);

/// Adds the chat, newest message at the bottom. rows: number of text rows that fit; long messages take up to three.
ListBox &AddChatLines(GUIObject &parent, const Rect &place, u32 rows, f32 size, const Vector4 &colour,
                      const Vector4 &ground = {});
}
