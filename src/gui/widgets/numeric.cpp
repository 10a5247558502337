#include "gui/widgets/numeric.h"

#include "core/streams/maths_io.h"
#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "gui/core/gui_sounds.h"
#include "gui/core/object_records.h"
#include "gui/elements/path_element.h"
#include "gui/elements/text_element.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

namespace Kovra
{
GUIObject *Numeric::FindStepChild(Step step) const
{
    const bool isIncrease = step == Step::Increase;
    GUIObject *child = FindChildById(isIncrease ? mIncreaseChildId : mDecreaseChildId);
    return child ? child : FindChildByNameHash(HashName(isIncrease ? "Increment_Image" : "Decrement_Image"), true);
}

const PathElement *Numeric::FindTrack() const
{
    for (GUIObject *child : mChildren)
    {
        if (const PathElement *track = AsPath(child))
        {
            return track;
        }
    }
    return nullptr;
}

void Numeric::TakeLimits()
{
    f32 value = 0;
    f32 minimum = 0;
    f32 maximum = 0;
    if (mNumericFlags & VariableLimits && mVariable.GetBoundNumber(value, minimum, maximum))
    {
        mMinimum = std::min(minimum, maximum);
        mMaximum = std::max(minimum, maximum);
    }
}

void Numeric::TakeFromVariable()
{
    f32 value = 0;
    f32 minimum = 0;
    f32 maximum = 0;
    TakeLimits();
    if (mVariable.GetBoundNumber(value, minimum, maximum))
    {
        mValue = value;
    }
}

void Numeric::TakeReport(const GUIEvent &event)
{
    if (event.mSubKind == 1)
    {
        TakeLimits();
        mValue = static_cast<f32>(event.mValue);
        StoreInVariable();
    }
}

void Numeric::SetNumericStep(f32 step)
{
    TakeLimits();
    const bool isUnbounded = mMaximum >= FLT_MAX || mMinimum <= -FLT_MAX;
    if (isUnbounded || step <= mMaximum - mMinimum)
    {
        mStep = step;
    }
}

bool Numeric::SetValue(f32 value)
{
    if (value == mValue)
    {
        return false;
    }
    mValue = value;
    StoreInVariable();
    return true;
}

void Numeric::StepValue(Step step)
{
    TakeLimits();
    f32 value = mValue + (step == Step::Increase ? mStep : -mStep);
    const f32 inexact = mStep * 0.001f; // ten times 0.1 may be more than 1
    const bool beginsAgain = !FindTrack() && !(mNumericFlags & StopsAtEnds);
    if (beginsAgain && value > mMaximum + inexact)
    {
        value = mMinimum;
    }
    else if (beginsAgain && value < mMinimum - inexact)
    {
        value = mMaximum;
    }
    mIsUnheard |= SetValue(std::max(std::min(value, mMaximum), mMinimum));
}

u32 Numeric::ChooseStepByKey(u32 inputFlags, Step &outStep)
{
    if (GetState() != kStateEditing)
    {
        if (inputFlags & kInputAccept && GetState() != kStateDisabled)
        {
            ChangeWidgetState(kStateEditing);
            return kInputAccept;
        }
        return NavigateFocus(inputFlags);
    }
    const u32 decreasing = inputFlags & (kInputLeft | kInputLeftHeld);
    const u32 increasing = inputFlags & (kInputRight | kInputRightHeld);
    outStep = decreasing ? Step::Decrease : increasing ? Step::Increase : Step::None;
    if (mNumericFlags & Direct)
    {
        return decreasing | increasing | NavigateFocus(inputFlags & (kInputUp | kInputDown));
    }
    const u32 ending = inputFlags & (kInputAccept | kInputBack);
    if (ending)
    {
        ChangeWidgetState(kStateHighlighted);
    }
    return decreasing | increasing | ending;
}

Numeric::Step Numeric::FindStepAt(const Vector2 &point) const
{
    for (const Step step : {Step::Decrease, Step::Increase})
    {
        const GUIObject *child = FindStepChild(step);
        if (child && !child->IsHidden() && child->ContainsPoint(point))
        {
            return step;
        }
    }
    return Step::None;
}

/// Always returns true if one of the two children is missing.
bool Numeric::IsBetweenStepChildren(const Vector2 &point) const
{
    const GUIObject *decrease = FindStepChild(Step::Decrease);
    const GUIObject *increase = FindStepChild(Step::Increase);
    return !decrease || !increase || (point.x >= decrease->GetRect().mMin.x && point.x <= increase->GetRect().mMin.x);
}

u32 Numeric::ChooseStepByPointer(const GUIInput &input, Step &outStep)
{
    const u32 used = input.mFlags & (kInputClick | kInputPointerHeld);
    if (used == 0 || GetState() == kStateDisabled)
    {
        mIsDragging = false;
        mIsUnheard = false;
        mPressedChild = Step::None;
        return 0;
    }
    const PathElement *track = FindTrack();
    mIsDragging |= mPressedChild == Step::None && track && track->ContainsPoint(input.mPointer);
    if (mIsDragging && track)
    {
        TakeLimits();
        const f32 value = std::lerp(mMinimum, mMaximum, track->ProjectOnTrack(input.mPointer, true));
        mIsUnheard |= SetValue(mIsInteger ? std::round(value) : value);
        return used;
    }
    if (used & kInputClick)
    {
        mPressedChild = FindStepAt(input.mPointer);
    }
    outStep = mPressedChild;
    if (outStep == Step::None && used & kInputClick && ContainsPoint(input.mPointer) &&
        IsBetweenStepChildren(input.mPointer))
    {
        outStep = Step::Increase;
    }
    return outStep != Step::None ? used : 0;
}

u32 Numeric::ProcessInput(const GUIInput &input)
{
    Step step = Step::None;
    u32 used = ChooseStepByKey(input.mFlags, step);
    const bool isByKey = step != Step::None;
    used |= ChooseStepByPointer(input, step);
    if (input.mFlags & (kInputLeft | kInputRight | kInputClick))
    {
        mRepeat.StepRepeat(false, 0); // another press steps at once
    }
    if (!mRepeat.StepRepeat(step != Step::None || mIsDragging, gFrameTimer.mFrameTime))
    {
        return used;
    }
    if (step != Step::None)
    {
        StepValue(step);
        mFlashTimes[static_cast<u32>(step)] = isByKey || mPressedChild != Step::None ? mFlashDuration : 0;
    }
    if (std::exchange(mIsUnheard, false))
    {
        PlayGUISound(GUISound::ValueChanged);
    }
    return used;
}

void Numeric::UpdateDisplay()
{
    TextElement *display = AsText(FindChildById(mDisplayId));
    if (!display)
    {
        return;
    }
    char16_t text[64];
    if (mIsInteger)
    {
        FormatWideString(text, 64, u"%d", static_cast<i32>(ToEventValue(mValue)));
    }
    else
    {
        char16_t format[16];
        FormatWideString(format, 16, u"%%'2.%df", mDecimals);
        FormatWideString(text, 64, format, mValue);
    }
    display->SetTextElementText(text);
}

void Numeric::Update(f32 seconds)
{
    TakeFromVariable(); // others change it, too, such as a preset
    if (mNumericFlags & Direct && HasFocusState())
    {
        ChangeWidgetState(kStateEditing);
    }
    for (f32 &time : mFlashTimes)
    {
        time = std::max(time - seconds, 0.0f);
    }
    UpdateDisplay();
    ValueWidget::Update(seconds);
}

namespace
{
/// Another colour for a child, while the scope lasts.
class FlashScope
{
public:
    FlashScope(GUIObject *child, const Vector4 &colour) : mChild(child), mBefore(child ? child->mColour : colour)
    {
        if (child)
        {
            child->mColour = colour;
        }
    }
    ~FlashScope()
    {
        if (mChild)
        {
            mChild->mColour = mBefore;
        }
    }
    FlashScope(const FlashScope &) = delete;
    FlashScope &operator=(const FlashScope &) = delete;

private:
    GUIObject *mChild;
    Vector4 mBefore;
};
}

void Numeric::Draw(u32 stateMask)
{
    const auto findFlashing = [this](Step step)
    { return mFlashTimes[static_cast<u32>(step)] > 0 ? FindStepChild(step) : nullptr; };
    const FlashScope decrease(findFlashing(Step::Decrease), mHighlightColour);
    const FlashScope increase(findFlashing(Step::Increase), mHighlightColour);
    ValueWidget::Draw(stateMask);
}

void Numeric::CopyFrom(const GUIObject &source)
{
    ValueWidget::CopyFrom(source);
    if (source.GetGUIObjectType() == GUIType::Numeric)
    {
        const Numeric &numeric = static_cast<const Numeric &>(source);
        mMinimum = numeric.mMinimum;
        mMaximum = numeric.mMaximum;
        mStep = numeric.mStep;
        mHighlightColour = numeric.mHighlightColour;
        mFlashDuration = numeric.mFlashDuration;
        mIsInteger = numeric.mIsInteger;
        mDecimals = numeric.mDecimals;
        mDecreaseChildId = FindCopiedChildId(*this, numeric, numeric.mDecreaseChildId);
        mIncreaseChildId = FindCopiedChildId(*this, numeric, numeric.mIncreaseChildId);
        mDisplayId = FindCopiedChildId(*this, numeric, numeric.mDisplayId);
        mRepeat = numeric.mRepeat;
        mNumericFlags = numeric.mNumericFlags;
        mVariable.CopyVariableRef(numeric.mVariable);
    }
}

void Numeric::TransferFields(RecordFields &fields, u32 version) const
{
    ValueWidget::TransferFields(fields, version);
    TransferChildren(fields, *this);
    constexpr f32 kNoLimit = 2147483648.0f;
    const f32 first = fields.Value(mMaximum); // -2147483648 means no limit there
    const f32 second = fields.Value(mMinimum);
    const f32 limit = first == -kNoLimit ? kNoLimit : first;
    fields.Set(mMinimum, std::min(limit, second));
    fields.Set(mMaximum, std::max(limit, second));
    fields(mStep, mHighlightColour, mFlashDuration);
    fields.Set(mIsInteger, fields.Value(u32(mIsInteger)) == 1);
    const u32 decimals = fields.Value(mDecimals);
    fields.Set(mDecimals, decimals < 6 ? decimals : mDecimals);
    fields(mDecreaseChildId, mIncreaseChildId, mDisplayId);
    fields.If(version >= 1, mVariable);
    fields.If(version >= 2, mRepeat.mFirstDelay, mRepeat.mInterval);
    fields.If(version >= 3, mNumericFlags);
    fields.Set(mNumericFlags, version < 4 ? mNumericFlags | VariableLimits : mNumericFlags);
    // A variable's limits are not known before the page opens.
    const bool hasOwnLimits = !(mNumericFlags & VariableLimits && mVariable.IsBound());
    fields.Set(mStep, hasOwnLimits && mStep > mMaximum - mMinimum ? 0 : mStep);
}
}
