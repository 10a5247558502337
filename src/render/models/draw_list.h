#pragma once

// The models of a frame. Who submits one (DrawModelItem) only enters it; three passes empty the list, sort it and draw
// the opaque groups into the G-buffer, and after the lights draw the translucent ones, the farthest first.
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

    u64 mKey = 0; // the least comes first; the highest bit marks translucent ones
    ModelInstance *mInstance = nullptr;
    Kind mKind = Skinned;
    u32 mDrawFlags = 0;
};

/// For those who draw instances in their own way. The hook on top of the stack is asked about each one that is
/// submitted.
class DrawHook
{
public:
    /// True: the hook draws it, and the list forgets it.
    virtual bool TakeInstance(ModelInstance &) { return false; }
    virtual void OnOpaqueDrawn() {}
    virtual void OnTranslucentDrawn() {}

protected:
    /// The list may not have been drawn since it was pushed.
    ~DrawHook();

private:
    friend void PushDrawHook(DrawHook &hook);
    friend DrawHook *PopDrawHook();
    friend void DrawListPass();
    friend void CallOpaqueHooks();

    DrawHook *mBelow = nullptr; // on the stack
    DrawHook *mNext = nullptr;  // of those that this frame has seen
    bool mIsOnStack = false;
    bool mIsQueued = false;
};

/// On the stack already: nothing happens.
void PushDrawHook(DrawHook &hook);
/// Null when there is none.
DrawHook *PopDrawHook();

/// Whether instances are only entered now.
bool IsDrawListOpen();
void SubmitDrawItem(ModelInstance &instance, u32 viewMask, u32 drawFlags);
/// The instance is going.
void ForgetDrawnInstance(const ModelInstance &instance);
/// Those of this frame.
Span<const DrawItem> GetDrawItems();

// Passes.
void ResetDrawListPass();
void SortDrawListPass();
void DrawListPass();

/// While the second half is drawn.
bool IsDrawingTranslucentModels();
}
