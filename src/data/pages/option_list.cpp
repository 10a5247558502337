#include "data/pages/option_list.h"

#include "core/text/name_hash.h"
#include "gui/elements/path_element.h"
#include "gui/widgets/check_box.h"
#include "gui/widgets/numeric.h"
#include "gui/widgets/slider.h"
#include "gui/widgets/text_box.h"

#include <cstring>
#include <initializer_list>
#include <string>

namespace Kovra
{
static constexpr f32 kRow = 44;
static constexpr f32 kWidth = 650;
static constexpr f32 kLeft = Look::kMargin - 30; // aligned with the lines of a menu
static constexpr f32 kValue = 370;               // where values begin
static constexpr f32 kValueWidth = kWidth - kValue - 16;
static constexpr f32 kArrow = 30;
static constexpr Rect kValuePlace = MakePlace(kValue + kArrow, 0, kValueWidth - 2 * kArrow, kRow);

static const char *GetLastPart(const char *key)
{
    const char *dot = std::strrchr(key, '.');
    return dot ? dot + 1 : key;
}

Rect OptionList::TakePlace()
{
    const Rect place = MakePlace(kLeft, mY, kWidth, kRow);
    mY += kRow;
    return place;
}

void OptionList::AddNote(GUIWidget &widget, const char *key, bool isTyped)
{
    constexpr f32 kBorder = 20;
    const Rect panel = GetMovedRect(mNotes, widget.mDesignRect.mMin * -1);
    const Vector2 border = {kBorder, kBorder};
    const Rect place = {panel.mMin + border, panel.mMax - border};
    std::vector<GUIElement *> parts = {&AddImage(widget, panel, Look::kPanel),
                                       &AddText(widget, place, (std::string(key) + ".Note").c_str(), 0.66f)};
    if (isTyped)
    {
        ShowForPad(*parts.back(), false);
        parts.push_back(&AddText(widget, place, "Text.NeedsKeyboard", 0.66f));
        ShowForPad(*parts.back(), true);
    }
    for (GUIElement *part : parts)
    {
        part->mFlags = (part->mFlags & ~u32(kAllWidgetStates)) | kStateRollOn | kStateHighlighted | kStateEditing;
    }
}

void OptionList::AddLine(GUIWidget &widget, const char *key, bool isTyped)
{
    AddFocusLabel(widget, key, false, kValue);
    AddNote(widget, key, isTyped);
    mWidgets.push_back(&widget);
}

/// Adds an arrow on each side of the value. Returns both.
static std::pair<TextElement *, TextElement *> AddArrows(GUIObject &parent)
{
    const auto add = [&parent](f32 x, const char *sign)
    { return &AddText(parent, MakePlace(x, 0, kArrow, kRow), sign, Look::kItemSize, Look::kAccent, kTextCentre); };
    return {add(kValue, "Sign.Less"), add(kValue + kValueWidth - kArrow, "Sign.More")};
}

Numeric &OptionList::AddLevel(const char *key, const char *variable, const char *command, u32 argument)
{
    Numeric &level = AddObject<Numeric>(mParent, TakePlace(), GetLastPart(key));
    AddLine(level, key);
    const auto [less, more] = AddArrows(level);
    level.mDecreaseChildId = less->GetId();
    level.mIncreaseChildId = more->GetId();
    TextElement &value = AddText(level, kValuePlace, nullptr, Look::kBodySize, Look::kBright, kTextCentre);
    FillFrom(value, command);
    value.GetOrCreateCommands().mPopulateNumber = argument;
    level.mVariable.SetBindingName(variable);
    level.mNumericFlags = Numeric::Direct | Numeric::VariableLimits;
    level.mIsInteger = true;
    level.SetNumericStep(1);
    return level;
}

void OptionList::AddSwitch(const char *key, const char *variable)
{
    CheckBox &box = AddObject<CheckBox>(mParent, TakePlace(), GetLastPart(key));
    AddLine(box, key);
    AddArrows(box);
    for (const bool isOn : {false, true})
    {
        const char *text = isOn ? "Level.On" : "Level.Off";
        ShowWhen(
            AddText(box, kValuePlace, text, Look::kBodySize, Look::kBright, kTextCentre), variable, isOn ? "1" : "0");
    }
    box.mVariable.SetBindingName(variable);
    box.mCheckBoxFlags = CheckBox::TogglesSideways | CheckBox::FollowsVariable;
}

void OptionList::AddSlider(const char *key, const char *variable, const char *sound)
{
    constexpr f32 kThumb = 18;
    constexpr f32 kTrack = kValueWidth - 2 * kArrow;
    Slider &slider = AddObject<Slider>(mParent, TakePlace(), GetLastPart(key));
    AddLine(slider, key);
    const Rect line = MakePlace(kValue + kArrow, kRow / 2 - 2, kTrack, 4);
    Vector4 dim = Look::kMuted;
    dim.w = 0.5f;
    AddImage(slider, line, dim);
    PathElement &track = AddObject<PathElement>(slider, MakePlace(kValue + kArrow, 0, kTrack, kRow));
    const Vector2 ends[] = {{0, kRow / 2}, {kTrack, kRow / 2}};
    BuildCurveThrough(track.mCurve, ends);
    AddImage(track, MakePlace(-kThumb / 2, (kRow - kThumb) / 2, kThumb, kThumb), Look::kAccent, Look::kDiamondTexture);
    slider.mTrackId = track.GetId();
    slider.mVariable.SetBindingName(variable);
    slider.mSound = HashName(sound);
    slider.mStepCount = 20;
    slider.mSliderFlags = Slider::Direct;
}

ListBox &OptionList::AddChoiceOf(u32 count, const char *key, const char *command)
{
    ListBox &list = AddObject<ListBox>(mParent, TakePlace(), GetLastPart(key));
    AddLine(list, key);
    const auto [less, more] = AddArrows(list);
    list.mControls.mUpArrowId = less->GetId();
    list.mControls.mDownArrowId = more->GetId();
    const u32 text =
        AddText(list.GetTemplate(0), kValuePlace, nullptr, Look::kBodySize, Look::kBright, kTextCentre).GetId();
    list.mContentCommands.SetCommand(text, command);
    list.mDirection = {1, 0}; // rows are as wide as the list, so that only one is visible
    list.mEntryCapacity = count;
    return list;
}

TextBox &OptionList::AddTextLine(const char *key, const char *variable, u32 length, bool isPassword)
{
    TextBox &box = AddObject<TextBox>(mParent, TakePlace(), GetLastPart(key));
    AddLine(box, key, true);
    const Rect line = MakePlace(kValue + kArrow, kRow - 8, kValueWidth - 2 * kArrow, 2);
    AddImage(box, line, WithAlpha(Look::kMuted, 0.5f));
    TextElement &text = AddText(box, kValuePlace, nullptr, Look::kBodySize, Look::kBright, kTextCentre);
    text.mTextFlags &= ~u32(kTextWrap);
    box.ResizeTextBuffer(length);
    box.SetDisplay(text.GetId());
    box.mVariable.SetBindingName(variable);
    box.mOptions.mShowEmpty = box.mOptions.mShowCaret = true;
    box.mOptions.mIsPassword = isPassword;
    return box;
}

Button &OptionList::AddOtherAction(const MenuItem &item)
{
    mY -= kRow;
    return AddAction(item);
}

Button &OptionList::AddAction(const MenuItem &item)
{
    Button &button = AddButton(mParent, TakePlace(), item);
    mWidgets.push_back(&button);
    return button;
}

void OptionList::Link(const std::vector<GUIWidget *> &above)
{
    mWidgets.insert(mWidgets.begin(), above.begin(), above.end());
    LinkColumn(mWidgets);
    PreferFocus(*mWidgets.front());
}
}
