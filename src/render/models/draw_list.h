#pragma once

// The models of a frame. DrawModelItem only adds a model to the list. The first pass clears the list, the second sorts
// it and draws the opaque groups into the G-buffer, and the third draws the translucent ones after the lights, farthest
// first.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
class ModelInstance;

struct DrawItem
{
    enum Kind : u32
    {
        Skinned = 1,
        Rigid = 2, // neighbours of one model are drawn together
    };

    u64 mKey = 0; // sorted in ascending order; the highest bit marks translucent ones
    ModelInstance *mInstance = nullptr;
    Kind mKind = Skinned;
    u32 mDrawFlags = 0;
};

/// For code that draws instances itself. The hook on top of the stack is asked about each submitted instance.
class DrawHook
{
public:
    /// Returns true if the hook draws the instance; the list then drops it.
    virtual bool TakeInstance(ModelInstance &) { return false; }
    virtual void OnOpaqueDrawn() {}
    virtual void OnTranslucentDrawn() {}

protected:
    /// Unlinks the hook, since the list may not have been drawn since it was pushed.
    ~DrawHook();

private:
    friend void PushDrawHook(DrawHook &hook);
    friend DrawHook *PopDrawHook();
    friend void DrawListPass();
    friend void CallOpaqueHooks();

    DrawHook *mBelow = nullptr; // on the stack
    DrawHook *mNext = nullptr;  // in the list of hooks that this frame has used
    bool mIsOnStack = false;
    bool mIsQueued = false;
};

/// Does nothing if the hook is already on the stack.
void PushDrawHook(DrawHook &hook);
/// Returns null if there is none.
DrawHook *PopDrawHook();

/// Returns true while instances are only added to the list.
bool IsDrawListOpen();
void SubmitDrawItem(ModelInstance &instance, u32 viewMask, u32 drawFlags);
/// Call it before the instance is deleted.
void ForgetDrawnInstance(const ModelInstance &instance);
/// Returns the items of this frame.
Span<const DrawItem> GetDrawItems();

// Render passes.
void ResetDrawListPass();
void SortDrawListPass();
void DrawListPass();

/// Returns true in the second half of the frame, which draws translucent groups.
bool IsDrawingTranslucentModels();

/// Makes models that are drawn during its lifetime show their translucent groups.
class TranslucentModelScope
{
public:
    TranslucentModelScope();
    ~TranslucentModelScope();
    TranslucentModelScope(const TranslucentModelScope &) = delete;
    TranslucentModelScope &operator=(const TranslucentModelScope &) = delete;
};
}
