#pragma once

// The lines of an options page: the name on the left, the value on the right. All are changed with left and right, or
// with the pointer.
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
    /// notes: place for the description of the line with the focus.
    OptionList(GUIObject &parent, f32 top, const Rect &notes = MakePlace(776, 170, 420, 150))
        : mParent(parent), mY(top), mNotes(notes)
    {
    }

    /// Adds a whole number. The command prints its value as text.
    Numeric &AddLevel(const char *key, const char *variable, const char *command, u32 argument = 0);
    void AddSwitch(const char *key, const char *variable);
    /// Covers the variable's whole range. sound: event that plays with each change.
    void AddSlider(const char *key, const char *variable, const char *sound = nullptr);
    /// Adds a choice of several texts. The command gets their index, from 0, and fails after the last one.
    ListBox &AddChoiceOf(u32 count, const char *key, const char *command);
    /// Adds a text field. length: maximum number of characters.
    TextBox &AddTextLine(const char *key, const char *variable, u32 length, bool isPassword = false);
    Button &AddAction(const MenuItem &item);
    /// Adds an action in the place of the previous one, for when that is hidden.
    Button &AddOtherAction(const MenuItem &item);
    /// Includes a widget from elsewhere on the page in the focus order.
    void AddWidget(GUIWidget &widget) { mWidgets.push_back(&widget); }

    /// Call it last. The first line has the focus when the page opens. above: widgets above the list.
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
