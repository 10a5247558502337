/*
 * Turns device readings into the values of binding sources, creates the sources, and stores their
 * settings in streams. Evaluate is the way in: it runs the kind's Update, then decides whether the
 * source may contribute, so that a key held since before its map became live is ignored. Readings
 * come from the device of the owning map, so SetOwner must precede evaluation. Taps and holds add
 * the frame time at each Update and expect one per frame. Read must take fields in exactly the
 * order in which Write puts them.
 */
#include "core/input/binding_sources.h"

#include "core/input/action_map.h"
#include "core/input/binding_kinds.h"
#include "core/input/devices.h"
#include "core/streams/primitives.h"
#include "core/time/frame_timer.h"

namespace Kovra
{
const FloatCurve *(*gFindRampCurve)(NameHash name) = nullptr;

// In stored sources.
static constexpr u32 kContributingFlag = 1;
static constexpr u32 kKeepFlag = 2;
static constexpr u32 kNoThresholdFlag = 4;

f32 InputBindingSource::Evaluate(bool isMapEnabled)
{
    // With mKeep, a source is frozen while its map is disabled and later goes on from the same
    // state. Others keep following their input.
    if (isMapEnabled || !mSettings.mKeep)
    {
        mOutput = Update();
    }
    // Once true, this holds until the map is disabled or the source reset; until then CanStart has
    // to allow it. It is asked after Update, because it judges the new output and state.
    mIsContributing = isMapEnabled && (mIsContributing || CanStart());
    return mOutput;
}

void InputBindingSource::Reset()
{
    mOutput = 0;
    mIsContributing = false;
}

u32 InputBindingSource::GetDevice() const
{
    // The owner is the chained map that the source was added to, so the same input number can mean
    // different devices.
    return mOwner ? mOwner->mDevice : kInputDeviceCount;
}

f32 InputBindingSource::GetValue(u32 input) const
{
    return GetDeviceValue(GetDevice(), input);
}

f32 InputBindingSource::GetThreshold(u32 input) const
{
    return mSettings.mNoThreshold ? 0 : GetDeviceThreshold(GetDevice(), input);
}

f32 InputBindingSource::GetLevel() const
{
    const f32 threshold = GetThreshold(mSettings.mInput);
    // Stretches the range above the threshold to 0 to 1: with threshold 0.2, a value of 0.6 gives
    // 0.5. Below it the level is negative, so callers test for more than 0. The threshold must be
    // less than 1.
    return (GetValue(mSettings.mInput) - threshold) / (1 - threshold);
}

void InputBindingSource::Write(Stream &stream) const
{
    WriteStreamU32(stream, 1);
    WriteStreamF32(stream, mSettings.mScale);
    // Stored data relies on these bits, so their values must not change. A contributing source
    // with mKeep is written as 1 | 2 = 3.
    WriteStreamU32(stream,
                   (mIsContributing ? kContributingFlag : 0) | (mSettings.mKeep ? kKeepFlag : 0) |
                       (mSettings.mNoThreshold ? kNoThresholdFlag : 0));
}

void InputBindingSource::Read(Stream &stream)
{
    ReadStreamU32(stream); // version
    mSettings.mScale = ReadStreamF32(stream);
    const u32 flags = ReadStreamU32(stream);
    // A source stored while contributing goes on without having to pass CanStart again.
    mIsContributing = (flags & kContributingFlag) != 0;
    mSettings.mKeep = (flags & kKeepFlag) != 0;
    mSettings.mNoThreshold = (flags & kNoThresholdFlag) != 0;
}

void TapCounter::Update(const BindingSettings &settings, bool isDown)
{
    mHasChanged = false;
    if (isDown && mState != State::Down)
    {
        // With mCount 2 and a maximum gap of 0.3, a press 0.2 seconds after a tap counts as 2, and
        // one after 0.5 seconds as 1. A press after a completed row also starts again at 1.
        const bool goesOn = mState == State::Up && mTime <= settings.mMaximumGap && mCount < settings.mCount;
        mCount = goesOn ? mCount + 1 : 1;
        mState = State::Down;
        mTime = 0;
        mHasChanged = true;
    }
    else if (!isDown && mState == State::Down)
    {
        // Held too long, it was no tap, and the row is broken off.
        mHasChanged = mTime <= settings.mMaximumHold;
        // Idle keeps the old count, but IsComplete rejects that state and the next press starts at
        // 1.
        mState = mHasChanged ? State::Up : State::Idle;
        mTime = 0;
    }
    // Added after the checks, so each state is credited with the frame in which it began. At 0.1
    // seconds a frame, a key down for two updates has been held for 0.2 when its release is
    // checked.
    mTime += gFrameTimer.mFrameTime;
}

namespace
{
class KeySource final : public InputBindingSource
{
public:
    using InputBindingSource::InputBindingSource;

    void Reset() override
    {
        InputBindingSource::Reset();
        mLevel = 0;
    }

    void Write(Stream &stream) const override
    {
        WriteStreamU32(stream, 2);
        InputBindingSource::Write(stream);
        WriteStreamU32(stream, mSettings.mInput);
        WriteStreamU32(stream, static_cast<u32>(mSettings.mMode));
        WriteStreamF32(stream, mSettings.mDeadZone);
        WriteStreamF32(stream, mSettings.mLowerBound);
        WriteStreamF32(stream, mSettings.mUpperBound);
    }

    void Read(Stream &stream) override
    {
        const u32 version = ReadStreamU32(stream);
        InputBindingSource::Read(stream);
        mSettings.mInput = ReadStreamU32(stream);
        mSettings.mMode = static_cast<PressMode>(ReadStreamU32(stream));
        // Version 1 has no dead zone at this place. Reading one anyway would shift the bounds that
        // follow.
        mSettings.mDeadZone = version >= 2 ? ReadStreamF32(stream) : 0;
        mSettings.mLowerBound = ReadStreamF32(stream);
        mSettings.mUpperBound = ReadStreamF32(stream);
    }

protected:
    f32 Update() override
    {
        const f32 before = mLevel;
        mLevel = GetLevelInBounds();
        // The dead zone only hinders the start. With dead zone 0.5 and threshold 0.2, a value of
        // 0.4 is ignored from rest, but after a rise to 0.6 it still counts, as level 0.25. It is
        // compared with the raw value, not the level.
        if (GetValue(mSettings.mInput) < mSettings.mDeadZone && before <= 0)
        {
            mLevel = 0;
        }
        const bool isDown = mLevel > 0;
        switch (mSettings.mMode)
        {
        case PressMode::Held:
            return isDown ? mLevel : 0;
        case PressMode::Up:
            // The inverse of the level: a trigger pressed to level 0.25 gives 0.75.
            return isDown ? 1 - mLevel : 1;
        case PressMode::Pressed:
            return isDown && before <= 0 ? 1 : 0;
        case PressMode::Released:
            return !isDown && before > 0 ? 1 : 0;
        }
        return 0;
    }

    bool CanStart() const override
    {
        // After a reset, a held key looks newly pressed, and its output keeps it from contributing
        // until that returns to 0. Up can't wait for this, as it gives 1 at rest. Released may
        // start at once too, so letting go of a key held since before the reset counts.
        return mSettings.mKeep || mSettings.mMode == PressMode::Up || mSettings.mMode == PressMode::Released ||
               mOutput == 0;
    }

private:
    f32 GetLevelInBounds() const
    {
        const f32 threshold = GetThreshold(mSettings.mInput);
        // The bounds cut a band out of the input's range. From 0.25 to 0.75, with a lower
        // threshold, 0.5 gives 0.5 and 0.75 gives 1.
        const f32 low = mSettings.mLowerBound > threshold ? mSettings.mLowerBound : threshold;
        const f32 high = mSettings.mUpperBound > 0 ? mSettings.mUpperBound : 1;
        // An empty or reversed band gives 0 and avoids a division by zero.
        const f32 level = high > low ? (GetValue(mSettings.mInput) - low) / (high - low) : 0;
        // Past a set upper bound the key counts as up, so sources with adjoining bands can share
        // one input.
        return mSettings.mUpperBound > 0 && level > 1 ? 0 : level;
    }

    f32 mLevel = 0;
};

class TapSource final : public InputBindingSource
{
public:
    using InputBindingSource::InputBindingSource;

    void Reset() override
    {
        InputBindingSource::Reset();
        mTaps.Reset();
    }

    void Write(Stream &stream) const override
    {
        WriteStreamU32(stream, 1);
        InputBindingSource::Write(stream);
        WriteStreamU32(stream, mSettings.mInput);
        WriteStreamU32(stream, mSettings.mCount);
        WriteStreamU32(stream, static_cast<u32>(mSettings.mMode));
        WriteStreamF32(stream, mSettings.mMaximumHold);
        WriteStreamF32(stream, mSettings.mMaximumGap);
    }

    void Read(Stream &stream) override
    {
        ReadStreamU32(stream);
        InputBindingSource::Read(stream);
        mSettings.mInput = ReadStreamU32(stream);
        mSettings.mCount = ReadStreamU32(stream);
        mSettings.mMode = static_cast<PressMode>(ReadStreamU32(stream));
        mSettings.mMaximumHold = ReadStreamF32(stream);
        mSettings.mMaximumGap = ReadStreamF32(stream);
    }

protected:
    f32 Update() override
    {
        mTaps.Update(mSettings, GetLevel() > 0);
        if (!mTaps.IsComplete(mSettings))
        {
            return 0;
        }
        const bool wantsDown = mSettings.mMode == PressMode::Held || mSettings.mMode == PressMode::Pressed;
        const bool isMoment = mSettings.mMode == PressMode::Pressed || mSettings.mMode == PressMode::Released;
        // Held and Pressed look at the press of the final tap, Up and Released at the time after
        // it. With mCount 2, Pressed gives 1 in the update of the second press alone, and Held
        // until that key goes up. Up stays 1 until the next press.
        return mTaps.IsDown() == wantsDown && (mTaps.HasChanged() || !isMoment) ? 1 : 0;
    }

    // A key already down must be let go first.
    bool CanStart() const override { return !mTaps.IsDown(); }

private:
    TapCounter mTaps;
};

class HoldSource final : public InputBindingSource
{
public:
    using InputBindingSource::InputBindingSource;

    void Reset() override
    {
        InputBindingSource::Reset();
        mTime = 0;
        mCharge = 0;
    }

    void Write(Stream &stream) const override
    {
        WriteStreamU32(stream, 1);
        InputBindingSource::Write(stream);
        WriteStreamU32(stream, mSettings.mInput);
        WriteStreamF32(stream, mSettings.mHoldTime);
        // Progress is stored along with the settings, so a hold goes on where it was.
        WriteStreamF32(stream, mTime);
        WriteStreamU32(stream, static_cast<u32>(mSettings.mMode));
        WriteStreamU32(stream, mSettings.mChargeMode);
    }

    void Read(Stream &stream) override
    {
        ReadStreamU32(stream);
        InputBindingSource::Read(stream);
        mSettings.mInput = ReadStreamU32(stream);
        mSettings.mHoldTime = ReadStreamF32(stream);
        mTime = ReadStreamF32(stream);
        mSettings.mMode = static_cast<PressMode>(ReadStreamU32(stream));
        mSettings.mChargeMode = ReadStreamU32(stream);
    }

protected:
    f32 Update() override
    {
        const f32 level = GetLevel();
        // Kept because release clears mCharge below, while Released has to return the charge
        // reached by then.
        const f32 before = mCharge;
        if (level > 0)
        {
            mTime += gFrameTimer.mFrameTime;
            mCharge = GetCharge(level);
        }
        else
        {
            mTime = 0;
            mCharge = 0;
        }
        switch (mSettings.mMode)
        {
        case PressMode::Held:
            return mCharge;
        case PressMode::Up:
            return level > 0 ? 0 : 1;
        case PressMode::Pressed:
            // Gives the charge in the one update in which it leaves 0. With charge mode 0, a hold
            // time of 0.5 and frames of 0.25, the second update gives 1 and the third 0.
            return before <= 0 ? mCharge : 0;
        case PressMode::Released:
            return level > 0 ? 0 : before;
        }
        return 0;
    }

    // Update has already added the frame time if the input is down, so this waits for a release.
    bool CanStart() const override { return mTime <= 0; }

private:
    f32 GetCharge(f32 level) const
    {
        const u32 mode = mSettings.mChargeMode;
        // A hold time of 0 never gets in here, so the division is by a positive number.
        if (mTime < mSettings.mHoldTime)
        {
            const f32 part = mTime / mSettings.mHoldTime;
            // Modes 1 and 3 grow during the hold; 0 and 2 wait for its end. Halfway through at
            // level 0.8, mode 1 gives 0.5 and mode 3 gives 0.4.
            return mode == 1 ? part : mode == 3 ? part * level : 0;
        }
        // When the hold is complete, modes 0 and 1 give 1, modes 2 and 3 follow the level, and
        // higher ones give 0.
        return mode <= 1 ? 1 : mode <= 3 ? level : 0;
    }

    f32 mTime = 0;
    f32 mCharge = 0;
};

// Gives 0 whatever the input does. It adds no fields to the stream beyond those of the base class.
class InertSource final : public InputBindingSource
{
public:
    using InputBindingSource::InputBindingSource;

    u32 GetInput() const override { return kNoInput; }
    void SetInput(u32) override {}

protected:
    f32 Update() override { return 0; }
};

// Merges two sources, which it owns, into one value. Either may be null.
class CombinationSource final : public InputBindingSource
{
public:
    CombinationSource(InputBindingSource *first, InputBindingSource *second, bool add)
        : InputBindingSource({.mType = BindingType::Combination}), mParts{first, second}, mAdd(add)
    {
    }

    ~CombinationSource() override
    {
        delete mParts[0];
        delete mParts[1];
    }

    void Reset() override
    {
        InputBindingSource::Reset();
        for (InputBindingSource *part : mParts)
        {
            if (part)
            {
                // The map's lists don't contain the parts, so a reset reaches them only through
                // here.
                part->Reset();
            }
        }
    }

    void SetOwner(const ActionMap *map) override
    {
        InputBindingSource::SetOwner(map);
        for (InputBindingSource *part : mParts)
        {
            if (part)
            {
                // Each part finds its device through its own owner, so it needs the map as well.
                part->SetOwner(map);
            }
        }
    }

    u32 GetInput() const override { return kNoInput; }
    void SetInput(u32) override {}

protected:
    f32 Update() override
    {
        f32 values[2] = {};
        for (u32 index = 0; index < 2; ++index)
        {
            InputBindingSource *part = mParts[index];
            // The parts run as if the map were enabled, and whether they contribute isn't asked:
            // that is decided for the combination as a whole. A missing part counts as 0, which
            // makes a product 0 but leaves a sum to the other part.
            values[index] = part ? part->Evaluate(true) * part->mSettings.mScale : 0;
        }
        if (!mAdd)
        {
            return values[0] * values[1];
        }
        const f32 sum = values[0] + values[1];
        // Only sums are limited: 0.7 + 0.6 gives 1, not 1.3.
        return sum > 1 ? 1 : sum < -1 ? -1 : sum;
    }

private:
    InputBindingSource *mParts[2];
    bool mAdd;
};
}

InputBindingSource *CreateInputBindingSource(const BindingSettings &settings)
{
    switch (settings.mType)
    {
    case BindingType::Key:
        return new KeySource(settings);
    case BindingType::Tap:
        return new TapSource(settings);
    case BindingType::Hold:
        return new HoldSource(settings);
    case BindingType::Stick:
        return CreateStickSource(settings);
    case BindingType::Click:
    case BindingType::Hover:
    case BindingType::Drag:
        return CreateGestureSource(settings);
    case BindingType::Inert:
    case BindingType::Inert11:
    case BindingType::Inert12:
    case BindingType::Inert13:
        return new InertSource(settings);
    // The settings have no place for the two parts, so CreateCombination has to be used. The null
    // returned here is accepted by AddActionSource.
    case BindingType::Combination:
        break;
    }
    return nullptr;
}

InputBindingSource *CreateCombination(InputBindingSource *first, InputBindingSource *second, bool add)
{
    return new CombinationSource(first, second, add);
}
}
