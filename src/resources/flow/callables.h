#pragma once

#include "core/containers/node_list.h"

#include <type_traits>

// The game doesn't use these: its steps are listed in tables (core/startup/flow_step.h).

namespace Kovra
{
/// A function to call later, with an optional number as its context.
class Callback
{
public:
    Callback() = default;
    template <class Function>
    requires std::is_convertible_v<Function, void (*)()> Callback(Function function) : mPlain(function) {}
    Callback(void (*function)(u32 context), u32 context) : mWithContext(function), mContext(context) {}

    bool IsEmpty() const { return !mPlain && !mWithContext; }
    /// Does nothing when empty.
    void Invoke() const;

private:
    void (*mPlain)() = nullptr;
    void (*mWithContext)(u32) = nullptr;
    u32 mContext = 0;
};

/// The steps of a recurring process, such as a frame's updates or its drawing. Each step has a key. Other code uses it
/// to insert steps before or after that one, or to disable it.
///
///     sSteps.AppendKeyedCallback(kMove, Move);
///     sSteps.InsertKeyedCallbackBefore(kLook, Look, kMove);
///     sSteps.RunKeyedCallbacks();
///
/// A callback may change the list, even while the list runs it.
class KeyedCallbackList
{
public:
    struct Entry
    {
        u32 mKey;
        Callback mCallback;
        bool mEnabled = true;
        bool mIsRemoved = false; // maintained by the list
    };

    // Return null, and change nothing, if the key already exists, if there is no such anchor, or if out of memory.
    Entry *InsertKeyedCallback(u32 key, Callback callback); // at the front
    Entry *AppendKeyedCallback(u32 key, Callback callback); // at the end
    Entry *InsertKeyedCallbackBefore(u32 key, Callback callback, u32 anchor);
    Entry *InsertKeyedCallbackAfter(u32 key, Callback callback, u32 anchor);

    /// Returns null if there is none.
    Entry *FindKeyedCallback(u32 key) const;

    /// Returns false if there is none.
    bool RemoveKeyedCallback(u32 key);
    void ClearKeyedCallbackList();

    /// Calls all enabled callbacks, in order.
    void RunKeyedCallbacks();

private:
    using Node = NodeList<Entry>::Node;

    Node *FindNode(u32 key) const;
    Entry *InsertBefore(Node *next, u32 key, Callback callback);
    void Remove(Node *node);

    NodeList<Entry> mEntries;
    u32 mRuns = 0; // nested runs in progress; entries removed meanwhile are deleted after the last one
};
}
