#pragma once

// Kinds of binding sources that have files of their own.

#include "core/input/binding_sources.h"

namespace Kovra
{
InputBindingSource *CreateStickSource(const BindingSettings &settings);

/// Click, hover or drag.
InputBindingSource *CreateGestureSource(const BindingSettings &settings);

/// Counts successive taps: presses that are short and close enough together.
class TapCounter
{
public:
    void Reset() { *this = TapCounter(); }
    void Update(const BindingSettings &settings, bool isDown);

    bool IsDown() const { return mState == State::Down; }
    bool IsUp() const { return mState == State::Up; }

    /// True if the last press was the final tap.
    bool IsComplete(const BindingSettings &settings) const
    {
        return mState != State::Idle && mCount >= settings.mCount;
    }
    bool HasChanged() const { return mHasChanged; } // went down, or up as a tap

private:
    enum class State : u8
    {
        Idle,
        Down,
        Up
    };

    State mState = State::Idle;
    bool mHasChanged = false;
    u32 mCount = 0;
    f32 mTime = 0; // seconds in the current state
};
}
