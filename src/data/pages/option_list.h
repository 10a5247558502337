#pragma once

// The lines of a page on which something is set: what it is at the left, its value at the right. All of them are
// changed with left and right, or with the pointer.
//
//     OptionList list(page.GetBody(), 180);
//     list.AddSwitch("Display.VerticalSync", "Frontend.Options.Display.VerticalSync");
//     list.AddAction({.mKey = "Options.Back", .mIsBack = true});
//     list.Link();

#include "data/pages/page_builder.h"

namespace Kovra
{
class Numeric;
class TextBox;

class OptionList
{
public:
    /// notes: where the line that has the focus says what it is for.
    OptionList(GUIObject &parent, f32 top, const Rect &notes = MakePlace(776, 170, 420, 150))
        : mParent(parent), mY(top), mNotes(notes)
    {
    }

    /// A whole number. The command prints its value as a text.
    Numeric &AddLevel(const char *key, const char *variable, const char *command, u32 argument = 0);
    void AddSwitch(const char *key, const char *variable);
    /// From end to end of the variable's range. sound: an event that is heard with each change.
    void AddSlider(const char *key, const char *variable, const char *sound = nullptr);
    /// One of a few texts. The command gets their numbers, from 0 on, and fails behind the last.
    ListBox &AddChoiceOf(u32 count, const char *key, const char *command);
    /// What the player types. length: at most so many characters.
    TextBox &AddTextLine(const char *key, const char *variable, u32 length, bool isPassword = false);
    Button &AddAction(const MenuItem &item);
    /// In the place of the action before it, for when that one is hidden.
    Button &AddOtherAction(const MenuItem &item);
    /// One that stands elsewhere on the page gets the focus in its turn.
    void AddWidget(GUIWidget &widget) { mWidgets.push_back(&widget); }

    /// At last. The first line has the focus when the page opens. above: widgets that stand over the list.
    void Link(const std::vector<GUIWidget *> &above = {});

private:
    Rect TakePlace();
    void AddLine(GUIWidget &widget, const char *key, bool isTyped = false);
    void AddNote(GUIWidget &widget, const char *key, bool isTyped);

    GUIObject &mParent;
    f32 mY;
    Rect mNotes;
    std::vector<GUIWidget *> mWidgets;
};
}
