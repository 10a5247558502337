#include "gui/core/message_box.h"

#include "core/console/print.h"
#include "core/containers/dynamic_array.h"
#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "gui/core/message_box_page.h"
#include "gui/gui.h"
#include "resources/text/text_tables.h"

#include <algorithm>

namespace Kovra
{
static DynamicArray<MessageBox *> sQueue;    // the first is shown
static DynamicArray<MessageBox *> sBoxes;    // all that exist
static DynamicArray<MessageBox *> sFinished; // to be deleted

static void Remove(DynamicArray<MessageBox *> &boxes, const MessageBox &box)
{
    for (u32 i = boxes.GetCount(); i > 0; --i)
    {
        if (boxes[i - 1] == &box)
        {
            boxes.RemoveArrayElements(i - 1);
        }
    }
}

static bool Contains(const DynamicArray<MessageBox *> &boxes, const MessageBox &box)
{
    return std::find(boxes.begin(), boxes.end(), &box) != boxes.end();
}

static void Insert(DynamicArray<MessageBox *> &boxes, u32 index, MessageBox &box)
{
    if (boxes.GrowArray())
    {
        boxes.InsertArrayElement(index, &box);
    }
}

MessageBox::MessageBox(u32 flags, i32 priority, NameHash textKey, const char *name)
    : mTextKey(textKey), mTextCategory(HashName("menu")), mPriority(priority), mNameHash(HashName(name))
{
    SetBoxButtons(flags);
    Insert(sBoxes, sBoxes.GetCount(), *this);
}

MessageBox::~MessageBox()
{
    // Too late for its own OnRemoved.
    Remove(sQueue, *this);
    Remove(sBoxes, *this);
    Remove(sFinished, *this);
}

static bool HasOneBit(u32 flags)
{
    return flags != 0 && (flags & (flags - 1)) == 0;
}

bool MessageBox::SetBoxButtons(u32 flags)
{
    const u32 buttons = flags & Buttons;
    const u32 others = flags & ~Buttons;
    const bool areValid = (buttons == 0 || HasOneBit(buttons)) && (others == 0 || HasOneBit(others)) &&
                          others <= NumericInput && (others != Activity || buttons == 0 || buttons == No);
    mFlags = areValid ? flags : mFlags;
    return areValid;
}

bool MessageBox::HasJustCome() const
{
    constexpr u32 kDeafTime = 1000; // milliseconds
    return gFrameTimer.mMilliseconds - mShownTime < kDeafTime;
}

bool MessageBox::PopulateText()
{
    const char16_t *text = FindText(mTextCategory, mTextKey);
    return text && ConsolePrintLine(text);
}

MessageBox *GetFirstMessageBox()
{
    return sQueue.IsEmpty() ? nullptr : sQueue[0];
}

bool IsMessageBoxQueued(const MessageBox &box)
{
    return Contains(sQueue, box);
}

void ShowMessageBox(MessageBox &box, bool isOwned)
{
    if (IsMessageBoxQueued(box))
    {
        return;
    }
    u32 place = 0;
    while (place < sQueue.GetCount() && sQueue[place]->GetPriority() >= box.GetPriority())
    {
        ++place;
    }
    Insert(sQueue, place, box);
    Remove(sFinished, box);
    box.mIsOwned = isOwned;
    box.mShownTime = gFrameTimer.mMilliseconds;
    OpenMessageBoxPage();
    ApplyHeadFlags();
    box.OnQueued();
}

bool FinishMessageBox(MessageBox &box)
{
    if (!IsMessageBoxQueued(box))
    {
        return false;
    }
    Remove(sQueue, box);
    if (box.mIsOwned)
    {
        Insert(sFinished, sFinished.GetCount(), box);
    }
    sQueue.IsEmpty() ? CloseMessageBoxPage() : ApplyHeadFlags();
    box.OnRemoved();
    return true;
}

void DeleteFinishedMessageBoxes()
{
    while (!sFinished.IsEmpty())
    {
        delete sFinished[sFinished.GetCount() - 1]; // takes itself out
    }
}

void CloseAllMessageBoxes()
{
    while (MessageBox *box = GetFirstMessageBox())
    {
        FinishMessageBox(*box);
    }
    CloseMessageBoxPage();
}

void ClearPendingMessageBoxes()
{
    for (MessageBox *box : sQueue)
    {
        if (box->mIsOwned)
        {
            Insert(sFinished, sFinished.GetCount(), *box);
        }
    }
    sQueue.ClearBuffer();
}

static void ApplyResult(MessageBox &box, MessageBox::Result result)
{
    switch (result)
    {
    case MessageBox::Result::Keep:
        return;
    case MessageBox::Result::RemoveUnlessWanted:
        if (!box.IsWanted())
        {
            FinishMessageBox(box);
        }
        return;
    case MessageBox::Result::RemoveAndClosePage:
        FinishMessageBox(box);
        CloseMenuPage(GetPageBelowMessageBox());
        return;
    case MessageBox::Result::Remove:
        FinishMessageBox(box);
        return;
    case MessageBox::Result::RemoveAndCloseBoxes:
        FinishMessageBox(box);
        CloseMessageBoxPage();
        return;
    }
}

void AnswerMessageBox(bool accepted)
{
    if (MessageBox *box = GetFirstMessageBox())
    {
        ApplyResult(*box, accepted ? box->OnAccept() : box->OnDecline());
    }
    else
    {
        CloseMessageBoxPage();
    }
}

void ShowNamedMessageBox(const char *name)
{
    const NameHash hash = HashName(name);
    for (u32 i = 0; hash != 0 && i < sBoxes.GetCount(); ++i)
    {
        if (sBoxes[i]->mNameHash == hash && !Contains(sFinished, *sBoxes[i]))
        {
            return ShowMessageBox(*sBoxes[i]);
        }
    }
}

static void ShowWantedMessageBoxes()
{
    for (u32 i = 0; i < sBoxes.GetCount(); ++i)
    {
        MessageBox &box = *sBoxes[i];
        if (!IsMessageBoxQueued(box) && !Contains(sFinished, box) && box.IsWanted())
        {
            ShowMessageBox(box);
        }
    }
}

/// Commands of the boxes may end any of them, and queue others.
static void PollMessageBoxes()
{
    constexpr u32 kMostPolled = 64; // those further back wait their turn
    MessageBox *boxes[kMostPolled];
    const u32 count = std::min(sQueue.GetCount(), kMostPolled);
    std::copy_n(sQueue.GetData(), count, boxes);
    for (MessageBox *box : Span<MessageBox *>{boxes, count})
    {
        const MessageBox::Result result = IsMessageBoxQueued(*box) ? box->Poll() : MessageBox::Result::Keep;
        ApplyResult(*box, result);
        if (result == MessageBox::Result::RemoveAndCloseBoxes)
        {
            return;
        }
    }
}

void UpdateMessageBoxes()
{
    ShowWantedMessageBoxes();
    for (u32 i = 1; i < sQueue.GetCount(); ++i)
    {
        sQueue[i]->mShownTime = gFrameTimer.mMilliseconds; // nobody sees it yet
    }
    if (sQueue.IsEmpty())
    {
        return CloseMessageBoxPage();
    }
    if (OpenMessageBoxPage())
    {
        PollMessageBoxes();
        ApplyHeadFlags();
    }
}
}
