#pragma once

#include "core/containers/node_list.h"

#include <type_traits>

// The game doesn't use these: its steps stand in tables (core/startup/flow_step.h).

namespace Kovra
{
/// A function to call later, with a number of its own if it wants one.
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

/// The steps of something that happens again and again, a frame's updates or its drawing. Each has a key, by which
/// others place their own steps before or after it and switch it off.
///
///     sSteps.AppendKeyedCallback(kMove, Move);
///     sSteps.InsertKeyedCallbackBefore(kLook, Look, kMove);
///     sSteps.RunKeyedCallbacks();
///
/// A callback may change the list, also while it is run by it.
class KeyedCallbackList
{
public:
    struct Entry
    {
        u32 mKey;
        Callback mCallback;
        bool mEnabled = true;
        bool mIsRemoved = false; // kept by the list
    };

    // Null, and nothing changes, when the key is there already, when there is no such anchor, or without memory.
    Entry *InsertKeyedCallback(u32 key, Callback callback); // as the first one
    Entry *AppendKeyedCallback(u32 key, Callback callback); // as the last one
    Entry *InsertKeyedCallbackBefore(u32 key, Callback callback, u32 anchor);
    Entry *InsertKeyedCallbackAfter(u32 key, Callback callback, u32 anchor);

    /// Null when there is none.
    Entry *FindKeyedCallback(u32 key) const;

    /// False when there is none.
    bool RemoveKeyedCallback(u32 key);
    void ClearKeyedCallbackList();

    /// Calls those that are enabled, in order.
    void RunKeyedCallbacks();

private:
    using Node = NodeList<Entry>::Node;

    Node *FindNode(u32 key) const;
    Entry *InsertBefore(Node *next, u32 key, Callback callback);
    void Remove(Node *node);

    NodeList<Entry> mEntries;
    u32 mRuns = 0; // under way; what is removed meanwhile goes after the last one
};
}
