/*
 * Keeps callbacks in a list ordered by position and found by key, and runs them in that order. The
 * insert functions all end in InsertBefore, which refuses a key in use. The count of runs in
 * progress decides whether a removal deletes a node at once or only marks it, so callbacks can
 * change the list that is calling them.
 */
#include "resources/flow/callables.h"

namespace Kovra
{
void Callback::Invoke() const
{
    if (mPlain)
    {
        mPlain();
    }
    else if (mWithContext)
    {
        mWithContext(mContext);
    }
}

// Skips entries marked as removed, so a callback can remove a key and add it again during the same
// run.
KeyedCallbackList::Node *KeyedCallbackList::FindNode(u32 key) const
{
    for (Node *node = mEntries.GetHead(); node; node = node->mNext)
    {
        if (node->mValue.mKey == key && !node->mValue.mIsRemoved)
        {
            return node;
        }
    }
    return nullptr;
}

KeyedCallbackList::Entry *KeyedCallbackList::InsertBefore(Node *next, u32 key, Callback callback)
{
    // A null `next` means the end of the list.
    Node *node = FindNode(key) ? nullptr : mEntries.InsertListNode(next, {key, callback});
    return node ? &node->mValue : nullptr;
}

KeyedCallbackList::Entry *KeyedCallbackList::InsertKeyedCallback(u32 key, Callback callback)
{
    return InsertBefore(mEntries.GetHead(), key, callback);
}

KeyedCallbackList::Entry *KeyedCallbackList::AppendKeyedCallback(u32 key, Callback callback)
{
    return InsertBefore(nullptr, key, callback);
}

KeyedCallbackList::Entry *KeyedCallbackList::InsertKeyedCallbackBefore(u32 key, Callback callback, u32 anchor)
{
    Node *node = FindNode(anchor);
    return node ? InsertBefore(node, key, callback) : nullptr;
}

KeyedCallbackList::Entry *KeyedCallbackList::InsertKeyedCallbackAfter(u32 key, Callback callback, u32 anchor)
{
    Node *node = FindNode(anchor);
    return node ? InsertBefore(node->mNext, key, callback) : nullptr;
}

KeyedCallbackList::Entry *KeyedCallbackList::FindKeyedCallback(u32 key) const
{
    Node *node = FindNode(key);
    return node ? &node->mValue : nullptr;
}

void KeyedCallbackList::Remove(Node *node)
{
    // During a run the node stays linked, because RunKeyedCallbacks still reads its mNext after
    // the callback returns.
    node->mValue.mIsRemoved = true;
    if (mRuns == 0)
    {
        mEntries.RemoveListNode(node);
    }
}

bool KeyedCallbackList::RemoveKeyedCallback(u32 key)
{
    Node *node = FindNode(key);
    if (node)
    {
        Remove(node);
    }
    return node != nullptr;
}

void KeyedCallbackList::ClearKeyedCallbackList()
{
    for (Node &node : mEntries)
    {
        Remove(&node);
    }
}

void KeyedCallbackList::RunKeyedCallbacks()
{
    ++mRuns;
    for (Node *node = mEntries.GetHead(); node; node = node->mNext)
    {
        if (node->mValue.mEnabled && !node->mValue.mIsRemoved)
        {
            node->mValue.mCallback.Invoke();
        }
    }
    // If a callback runs the list again, mRuns goes from 2 to 1 here and the inner run leaves the
    // marked nodes alone. The outer run reaches 0 and deletes them.
    if (--mRuns > 0)
    {
        return;
    }
    for (Node &node : mEntries)
    {
        if (node.mValue.mIsRemoved)
        {
            mEntries.RemoveListNode(&node);
        }
    }
}
}
