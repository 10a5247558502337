#pragma once

// A page with one of each widget and element, and the console names that they are bound to.

#include "core/console/registry.h"
#include "core/streams/memory_stream.h"
#include "gui/draw2d/text_layout.h"
#include "gui/elements/image_element.h"
#include "gui/elements/path_element.h"
#include "gui/elements/text_element.h"
#include "gui/widgets/button.h"
#include "gui/widgets/check_box.h"
#include "gui/widgets/drop_down.h"
#include "gui/widgets/grid.h"
#include "gui/widgets/group.h"
#include "gui/widgets/list_box.h"
#include "gui/widgets/list_view.h"
#include "gui/widgets/numeric.h"
#include "gui/widgets/progress_bar.h"
#include "gui/widgets/slider.h"
#include "gui/widgets/text_box.h"
#include "gui/widgets/text_list_box.h"
#include "tests/gui/gui_samples.h"

namespace Kovra
{
struct SampleValues
{
    char16_t mName[9] = u"Karl";
    bool mHints = false;
    f32 mVolume = 0.5f;
    i32 mLives = 3;
    i32 mQuality = 1;
    i32 mScore = 0;
    i32 mPlayer = 0;
    i32 mItemCount = 8;  // of all lists
    std::string mPicked; // "name index " for each selection
};
inline SampleValues gSample;

template <char kName>
bool NotePick(i32 index, bool)
{
    gSample.mPicked += kName + std::to_string(index) + " ";
    return true;
}

inline void RegisterSampleNames()
{
    gSample = {};
    RegisterStringVariable(u"Sample.Name", gSample.mName, 9);
    RegisterBoolVariable(u"Sample.Hints", &gSample.mHints);
    RegisterFloatVariable(u"Sample.Volume", &gSample.mVolume, 0, 1);
    RegisterIntVariable(u"Sample.Lives", &gSample.mLives, 0, 9);
    RegisterIntVariable(u"Sample.Quality", &gSample.mQuality, 0, 99);
    RegisterIntVariable(u"Sample.Score", &gSample.mScore, 0, 99);
    RegisterIntVariable(u"Sample.Player", &gSample.mPlayer, -1, 99);
    RegisterTextCommand(u"Sample.Echo", [](const char *text, bool) { return ConsolePrint(u"%S", text); });
    RegisterIntCommand(u"Sample.Item",
                       [](i32 index, bool) { return index < gSample.mItemCount && ConsolePrint(u"Item %d", index); });
    RegisterIntCommand(u"Sample.IsOdd",
                       [](i32 index, bool) { return index < gSample.mItemCount && ConsolePrint(u"%d", index & 1); });
    RegisterIntCommand(u"Sample.PickText", NotePick<'t'>);
    RegisterIntCommand(u"Sample.PickEntry", NotePick<'e'>);
    RegisterIntCommand(u"Sample.PickCell", NotePick<'c'>);
    RegisterIntCommand(u"Sample.PickButton", NotePick<'b'>);
}

/// Its name starts with its parent's, so that its id is unique.
template <class Object>
Object &AddPart(GUIObject &parent, const char *name, const Rect &place)
{
    return Add<Object>(parent, (std::string(parent.GetName()) + " " + name).c_str(), place);
}

inline ImageElement &AddPlate(GUIObject &parent, const char *name, const Rect &place, f32 grey, bool lightsUp = false)
{
    ImageElement &plate = AddPart<ImageElement>(parent, name, place);
    plate.mColour = {grey, grey, grey * 1.1f, 1};
    plate.mClipToParent = lightsUp;
    if (lightsUp)
    {
        plate.AddProperty(kStateHighlighted | kStateEditing, GUIPropertyType::Colour)
            ->SetVector4({0.55f, 0.1f, 0.1f, 1});
    }
    return plate;
}

inline TextElement &AddLabel(GUIObject &parent, const Rect &place, const char *command = nullptr,
                             const char *argument = nullptr)
{
    TextElement &text = AddPart<TextElement>(parent, "label", place);
    text.mTextFlags = kTextScaled | kTextMiddle;
    text.mSize = 0.7f;
    text.mClipToParent = true;
    if (command)
    {
        SetCommand(text.GetOrCreateCommands().mPopulate, command, argument);
    }
    return text;
}

inline PathElement &AddTrack(GUIObject &parent, const Rect &place, const Vector2 &thumb)
{
    AddPlate(parent, "rail", place, 0.1f);
    PathElement &track = AddPart<PathElement>(parent, "track", place);
    InitCurveFromPoints(track.mCurve, 2, thumb * 0.5f, GetRectSize(place) - thumb * 0.5f, 0, 1);
    AddPlate(track, "thumb", {{}, thumb}, 0.7f);
    return track;
}

inline void BindAccept(GUIInputBindingTable &table, const char *name, const char *argument = nullptr)
{
    GUICommandBinding command;
    SetCommand(command, name, argument);
    Append(AddGUIInputBinding(table, kInputAccept)->mCommands, std::move(command));
}

/// To the right of the list, 20 wide.
inline void AddScrollControls(GUIWidget &list, ScrollControls &controls)
{
    const Vector2 size = GetRectSize(list.mDesignRect);
    AddPlate(list, "back", {{}, size}, 0.16f);
    controls.mUpArrowId = AddPlate(list, "up", {{size.x, 0}, {size.x + 20, 18}}, 0.5f).GetId();
    controls.mDownArrowId = AddPlate(list, "down", {{size.x, size.y - 18}, {size.x + 20, size.y}}, 0.5f).GetId();
    controls.mScrollbarId = AddTrack(list, {{size.x, 20}, {size.x + 20, size.y - 20}}, {20, 20}).GetId();
    controls.mHighlightColour = {1, 0.8f, 0.2f, 1};
}

/// Entries of 36 with gaps of 4. Odd ones have a mark.
inline ListBox &AddSampleListBox(GUIObject &parent, const char *name, const Rect &place, f32 entryWidth = 0)
{
    ListBox &list = Add<ListBox>(parent, name, place);
    const Rect entry{{}, {entryWidth > 0 ? entryWidth : GetRectWidth(place), 36}};
    ListBoxEntry &model = list.GetTemplate(0);
    model.SetDesignRect(entry);
    AddPlate(model, "plate", entry, 0.24f, true);
    list.mContentCommands.SetCommand(AddLabel(model, {{24, 0}, entry.mMax}).GetId(), "Sample.Item");
    ImageElement &mark = AddPlate(model, "mark", {{6, 13}, {16, 23}}, 0.8f);
    mark.mClipToParent = true;
    list.mVisibilityCommands.SetCommand(mark.GetId(), "Sample.IsOdd");
    list.mEntryCapacity = 12;
    list.mEntrySpacing = 4;
    list.mListFlags = ListBox::RefreshesAlways;
    return list;
}

inline void AddSampleCell(GUIObject &parent, const Vector2 &size)
{
    Group &cell = AddPart<Group>(parent, "cell", {{}, size});
    cell.mIsTemplate = true;
    AddPlate(cell, "plate", {{}, size - Vector2{4, 4}}, 0.24f, true);
    AddLabel(cell, {{10, 0}, size - Vector2{4, 4}}, "Sample.Item");
}

/// Rows on the left, 360 x 40 each and 50 apart.
template <class Widget>
Widget &AddSampleRow(MenuPage &page, const char *name, u32 row, const char *label = nullptr)
{
    const f32 top = 80 + 50 * static_cast<f32>(row);
    Widget &widget = Add<Widget>(page, name, {{40, top}, {400, top + 40}});
    AddPlate(widget, "plate", {{}, {360, 40}}, 0.24f, true);
    AddLabel(widget, {{10, 0}, {350, 40}}, label ? "Sample.Echo" : nullptr, label);
    return widget;
}

inline void AddSampleSettings(MenuPage &page)
{
    TextBox &name = AddSampleRow<TextBox>(page, "Name", 0);
    name.SetDisplay(HashName("Name label"));
    name.ResizeTextBuffer(32);
    name.mOptions.mShowCaret = true;
    name.mVariable.SetBindingName("Sample.Name");
    AddSampleRow<CheckBox>(page, "Hints", 1, "Hints").mVariable.SetBindingName("Sample.Hints");
    Slider &volume = AddSampleRow<Slider>(page, "Volume", 2, "Volume");
    volume.mTrackId = AddTrack(volume, {{130, 10}, {350, 30}}, {20, 20}).GetId();
    volume.mStepCount = 4;
    volume.mSliderFlags = Slider::Direct;
    volume.mVariable.SetBindingName("Sample.Volume");
    Numeric &lives = AddSampleRow<Numeric>(page, "Lives", 3);
    lives.mDisplayId = HashName("Lives label");
    lives.mIsInteger = true;
    lives.SetNumericStep(1);
    lives.mVariable.SetBindingName("Sample.Lives");
    AddPlate(lives, "more", {{320, 10}, {340, 30}}, 0.6f).SetName("Increment_Image");
    lives.GetOwnChildren()[2]->SetObjectId(HashName("Increment_Image"));
    Button &done = AddSampleRow<Button>(page, "Done", 5, "Done");
    done.mButtonFlags = 0;
    BindAccept(done.mInputBindings, "Sample.PickButton", "1");
    ProgressBar &bar = AddSampleRow<ProgressBar>(page, "Bar", 9, "Bar");
    bar.mFocusable = false;
    bar.mParts[0] = {AddPlate(bar, "fill", {{130, 10}, {350, 30}}, 0.7f).GetId(), ProgressBar::Fill::FromLeft};
    bar.mVariable.SetBindingName("Sample.Volume");

    DropDown &quality = AddSampleRow<DropDown>(page, "Quality", 4);
    quality.mDisplayCommands.SetCommand(HashName("Quality label"), "Sample.Item");
    ListBox &choices = AddSampleListBox(quality, "Choices", {{0, 42}, {340, 198}});
    AddScrollControls(choices, choices.mControls);
    choices.mListFlags |= ListBox::NeedsClick;
    choices.mSelectionSource.SetBindingName("Sample.Quality");
    choices.mSelectionTarget.SetBindingName("Sample.Quality");
}

inline void AddSampleLists(MenuPage &page)
{
    TextListBox &scores = Add<TextListBox>(page, "Scores", {{440, 80}, {760, 240}});
    AddScrollControls(scores, scores.mControls);
    scores.mRowCapacity = 12;
    scores.mVisibleRows = 4;
    scores.mTextScale = 0.7f;
    scores.mRowTextFlags = kTextScaled;
    scores.mVariable.SetBindingName("Sample.Score");
    SetCommand(scores.mPopulateCommand, "Sample.Item");
    BindAccept(scores.mInputBindings, "Sample.PickText");

    ListBox &players = AddSampleListBox(page, "Players", {{440, 280}, {760, 456}}); // four and a half
    AddScrollControls(players, players.mControls);
    players.mSelectionSource.SetBindingName("Sample.Player");
    players.mSelectionTarget.SetBindingName("Sample.Player");
    BindAccept(players.mInputBindings, "Sample.PickEntry");

    Grid &grid = Add<Grid>(page, "Grid", {{820, 80}, {820, 80}});
    AddSampleCell(grid, {140, 54});
    grid.mColumns = grid.mRows = 3;
    grid.FitToCells();
    BindAccept(grid.mInputBindings, "Sample.PickCell");

    ListView &view = Add<ListView>(page, "View", {{820, 280}, {1240, 442}});
    AddSampleCell(view, {420, 54});
    view.mItemCount = 8;
    view.mLayout.mVisibleRows = 3;

    ListBox &carousel = AddSampleListBox(page, "Carousel", {{440, 530}, {1240, 570}}, 150);
    carousel.mDirection = {1, 0};
    carousel.mListFlags |= ListBox::Carousel | ListBox::WrapsAround;
}

inline void FillEveryWidgetPage(MenuPage &page)
{
    page.SetName("Every");
    page.SetObjectId(HashName("Every"));
    page.SetDesignRect({{}, {1280, 720}});
    page.mPageFlags |= kCentrePage;
    AddLabel(page, {{40, 20}, {1240, 70}}, "Sample.Echo", "One of each").mSize = 1;
    for (const GUIType type : {GUIType::Model, GUIType::StatusText, GUIType::FMV, GUIType::Custom, GUIType::AnimImage})
    {
        GUIObject *object = CreateGUIObject(type, {{40, 640}, {80, 680}});
        object->SetObjectId(object->GetNameHash());
        page.AddChild(object);
    }
    AddSampleLists(page);
    AddSampleSettings(page);
    const auto link =
        [&page](std::initializer_list<const char *> names, GUIWidget::Direction on, GUIWidget::Direction back)
    {
        for (const char *const *name = names.begin(); name + 1 != names.end(); ++name)
        {
            AsWidget(page.FindChildById(HashName(name[0])))->mNeighbours[on] = HashName(name[1]);
            AsWidget(page.FindChildById(HashName(name[1])))->mNeighbours[back] = HashName(name[0]);
        }
    };
    link({"Name", "Hints", "Volume", "Lives", "Quality", "Done"}, GUIWidget::Down, GUIWidget::Up);
    link({"Done", "Scores", "Players", "Grid", "View"}, GUIWidget::Right, GUIWidget::Left);
    link({"View", "Carousel"}, GUIWidget::Down, GUIWidget::Up);
    Append(page.mPreferredFocus, HashName("Name"));
}
}
