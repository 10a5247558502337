#include "gui/widgets/list_box.h"

#include "gui/core/events.h"
#include "gui/core/gui_sounds.h"
#include "gui/core/menu_page.h"
#include "gui/core/reply_text.h"
#include "gui/widgets/value_widget.h"

#include <algorithm>

namespace Kovra
{
ListBox::ListBox() : ListWidget(GUIType::ListBox)
{
    mSelection = 0;
    AddTemplate();
}

ListBox::~ListBox()
{
    DeleteTemplates();
}

void ListBox::SetName(const char *name)
{
    ListWidget::SetName(name);
    char templateName[256];
    FormatString(templateName, sizeof(templateName), "%s_DefaultEntry", GetName());
    GetTemplate(0).SetName(templateName);
}

void ListBox::SetDesignRect(const Rect &rect)
{
    ListWidget::SetDesignRect(rect);
    if (GetRectSize(GetTemplate(0).mDesignRect) == Vector2{})
    {
        GetTemplate(0).SetDesignRect({{}, GetRectSize(rect)});
    }
    mIsLayoutDirty = true;
}

Rect ListBox::GetScreenRect()
{
    Rect bounds = mRect;
    bool isEmpty = true;
    for (u32 i = 0; i < mFilledCount; ++i)
    {
        if (!mItems[i]->IsFullyHidden())
        {
            const Rect item = mItems[i]->GetScreenRect();
            bounds = std::exchange(isEmpty, false) ? item : GetRectAround(bounds, item);
        }
    }
    return bounds;
}

/// Returns false if the command is missing or fails.
static bool AskForNumber(const GUICommandBinding &command, u32 index, u32 &outNumber)
{
    if (command.mKey == 0)
    {
        return false;
    }
    char argument[16];
    FormatString(argument, sizeof(argument), "%u", index);
    ParseDecimalReply(nullptr);
    if (!RunGUICommand(command, argument, ParseDecimalReply))
    {
        return false;
    }
    outNumber = GetDecimalReply();
    return true;
}

u32 ListBox::AskTemplate(u32 index)
{
    u32 number = 0;
    AskForNumber(mTemplateCommand, index, number);
    if (static_cast<i32>(index) == mSelection)
    {
        mSelectedBaseTemplate = number;
        AskForNumber(mSelectedTemplateCommand, index, number);
    }
    return number < mTemplates.GetCount() ? number : 0;
}

ListBoxEntry *ListBox::MakeEntry(u32 templateIndex) const
{
    ListBoxEntry *entry = static_cast<ListBoxEntry *>(CloneObject(nullptr, GetTemplate(templateIndex)));
    entry->mTemplateIndex = templateIndex;
    return entry;
}

void ListBox::MakeItems()
{
    // All entries use the first template until they are filled, because the page's commands haven't run yet.
    for (u32 i = 0; i < mEntryCapacity; ++i)
    {
        if (!AddItem(MakeEntry(0)))
        {
            return;
        }
    }
}

/// Needed for entries that are created after the page has opened.
void ListBox::OpenEntry(u32 index)
{
    mItems[index]->Initialise(true);
    SendGUIEventTo(mItems[index], GetId(), GUIEventKind::Open);
}

void ListBox::SetListBoxEntryCount(u32 count)
{
    count = std::min(count, kMostItems);
    const bool hasMadeItems = !mItems.IsEmpty() || mIsPopulated;
    if (std::exchange(mEntryCapacity, count) == count || !hasMadeItems)
    {
        return;
    }
    for (u32 i = count; i < mItems.GetCount(); ++i)
    {
        DeleteAfterUpdate(mItems[i]);
    }
    mItems.TruncateArray(std::min(count, mItems.GetCount()));
    for (u32 i = mItems.GetCount(); i < count && AddItem(MakeEntry(0)); ++i)
    {
        OpenEntry(i);
    }
    mFilledCount = std::min(mFilledCount, count);
    if (count > 0)
    {
        mSelection = std::min(mSelection, static_cast<i32>(count) - 1);
    }
    mPreviousSelection = kNoSelection;
    mIsPopulated = false;
    mIsLayoutDirty = true;
}

/// Creates the entry again if it needs another template. Returns true if it did.
bool ListBox::MatchTemplate(u32 index)
{
    const u32 wanted = AskTemplate(index);
    if (wanted == GetEntry(index).mTemplateIndex)
    {
        return false;
    }
    DeleteAfterUpdate(std::exchange(mItems[index], MakeEntry(wanted)));
    AdoptObject(*mItems[index]);
    OpenEntry(index);
    mIsLayoutDirty = true;
    return true;
}

bool ListBox::WantsRefresh()
{
    bool isRemade = false;
    for (u32 i = 0; i < mFilledCount; ++i)
    {
        isRemade |= MatchTemplate(i);
    }
    mSelectionGrowth = isRemade && mIsPopulated ? 0 : mSelectionGrowth;
    CommandAnswer answer;
    RunForAnswer(mRefreshCommand, nullptr, answer);
    const bool isAskedFor = answer.mText[0] == '1' || (mListFlags & RefreshesAlways && answer.mText[0] != '0');
    return isAskedFor || isRemade || !mIsPopulated;
}

/// Returns false if the entry has no content. The list then ends before it.
bool ListBox::FillEntry(u32 index)
{
    if (index >= mFilledCount)
    {
        MatchTemplate(index);
    }
    ListBoxEntry &entry = GetEntry(index);
    const ListBoxEntry &model = GetTemplate(entry.mTemplateIndex);
    ListRow row{entry, model, index, mContentCommands, mVisibilityCommands, ShowsSingleEntry(), mRevealFirstRow};
    entry.mIsOutOfDate = false;
    const bool isFilled = FillListRow(row);
    mIsLayoutDirty |= row.mHasChanged;
    return isFilled;
}

/// Asks few of the entries: those around the former end, then in growing steps, and at last in halves between the last
/// that is there and the first that isn't.
u32 ListBox::FindEndOfContent()
{
    const bool isSingle = ShowsSingleEntry(); // such lists may have gaps
    u32 count = 0, end = mItems.GetCount();
    u32 next = mIsPopulated && !isSingle && mFilledCount > 0 ? mFilledCount - 1 : 0;
    u32 step = 0;
    bool isEndKnown = false;
    while (count < end)
    {
        if (FillEntry(next))
        {
            count = next + 1;
        }
        else
        {
            end = next;
            isEndKnown = true;
        }
        next = isEndKnown ? (count + end) / 2 : std::min(count + step, end - 1);
        step = isSingle ? 0 : std::max(2 * step, 1u);
    }
    return count;
}

/// Fills visible entries among the first `count`. Returns the index of the first one without content, or `count`.
u32 ListBox::FillEntriesInSight(u32 count)
{
    for (u32 i = 0; i < count; ++i)
    {
        const ListBoxEntry &entry = GetEntry(i);
        if (entry.mIsOutOfDate && entry.mIsInSight && !FillEntry(i))
        {
            return i;
        }
    }
    return count;
}

void ListBox::RefreshEntries()
{
    const u32 before = mFilledCount;
    for (u32 i = 0; i < mItems.GetCount(); ++i)
    {
        GetEntry(i).mIsOutOfDate = true;
    }
    const u32 end = FindEndOfContent();
    for (u32 i = before; i < end; ++i)
    {
        GetEntry(i).mIsInSight = false; // until the layout, which follows, says that it is
    }
    const u32 count = FillEntriesInSight(end);
    mFilledCount = count;
    mScroll.mRingLength = IsRing() ? f32(count) : 0;
    if (mPreviousSelection > GetLastIndex())
    {
        mPreviousSelection = kNoSelection;
        mSelectionGrowth = 1;
    }
    if (count > 0 && mSelection > GetLastIndex())
    {
        ChangeSelection(GetLastIndex());
    }
    if (count != before || !mIsPopulated)
    {
        mIsLayoutDirty = true;
        ScrollToEntry(mScroll.GetTarget());
        KeepSelectionVisible();
    }
    if (!std::exchange(mIsPopulated, true))
    {
        mScroll.JumpTo(mScroll.GetTarget());
    }
}

void ListBox::ChangeSelection(i32 index)
{
    if (index != mSelection)
    {
        mPreviousSelection = std::exchange(mSelection, index);
        mIsLayoutDirty = true;
    }
}

void ListBox::SetListBoxSelection(i32 index)
{
    ChangeSelection(std::max(index, kNoSelection));
    KeepSelectionVisible();
}

void ListBox::WriteSelection() const
{
    if (mWriteSelection && mSelectionTarget.ResolveVariable() && mSelectionTarget.GetBoundInt() != mSelection)
    {
        mSelectionTarget.WriteBoundInt(mSelection);
    }
}

void ListBox::UpdateEntryStates()
{
    for (u32 i = 0; i < mFilledCount; ++i)
    {
        const bool isLit = static_cast<i32>(i) == mSelection && GetState() == kStateHighlighted;
        GetEntry(i).ChangeWidgetState(isLit ? kStateHighlighted : kStateDefault);
    }
}

void ListBox::UpdateControls(f32 seconds)
{
    const f32 position = IsCarousel() && mSelection >= 0
                             ? GetPartOfRange(f32(mSelection), 0, f32(std::max(GetLastIndex(), 0)))
                             : GetPartOfRange(GetEntryStart(GetScroll()), 0, GetEntryStart(MaxScrollStart()));
    const bool hasSelection = mSelection >= 0 && mFilledCount > 0;
    const f32 place = ScrollsOneEntry() ? GetScroll() : f32(mSelection);
    const f32 last = ScrollsOneEntry() ? MaxScrollStart() : f32(GetLastIndex());
    mControls.UpdateScrollControls(seconds,
                                   hasSelection && (IsRing() || place > 0),
                                   hasSelection && (IsRing() || place < last),
                                   MaxScrollStart() > 0,
                                   position);
}

void ListBox::Update(f32 seconds)
{
    constexpr f32 kGrowthSpeed = 3;
    GUIWidget::Update(seconds);
    const MenuPage *page = GetRootPage();
    if (IsHidden() || (page && page->IsTransitionClosing()))
    {
        return;
    }
    EnsureItems();
    if (WantsRefresh())
    {
        RefreshEntries();
    }
    UpdateScroll(seconds);
    if (mIsLayoutDirty)
    {
        FindEntriesInSight();
        FillEntriesInSight(mFilledCount);
    }
    WriteSelection();
    UpdateEntryStates();
    for (u32 i = 0; i < mFilledCount; ++i)
    {
        if (GetEntry(i).mIsInSight || !GetEntry(i).IsFullyHidden())
        {
            GetEntry(i).Update(seconds);
        }
    }
    mIsLayoutDirty |= mSelectionGrowth < 1;
    mSelectionGrowth = std::min(mSelectionGrowth + kGrowthSpeed * seconds, 1.0f);
    UpdateControls(seconds);
    if (mIsLayoutDirty)
    {
        PlaceItems();
    }
}

void ListBox::Draw(u32 stateMask)
{
    if (IsFullyHidden())
    {
        return;
    }
    mControls.DrawListChildren(stateMask, false);
    for (u32 i = 0; i < mFilledCount; ++i)
    {
        GetEntry(i).Draw(stateMask | (GetEntry(i).GetState() & kStateHighlighted));
    }
}

bool ListBox::OnShow(const GUIEvent &event)
{
    mIsPopulated = false;
    mFlingSpeed = 0;
    mControls.ReleaseScrollbar();
    // Limited and scrolled to once the entries are filled.
    if (mListFlags & SelectsNone)
    {
        ChangeSelection(kNoSelection);
    }
    else if (mSelectionSource.IsBound() || mListFlags & SelectsFirst)
    {
        ChangeSelection(std::max(mSelectionSource.GetBoundInt(), kNoSelection));
    }
    return ListWidget::OnShow(event);
}

bool ListBox::OnInput(const GUIEvent &event)
{
    if (event.mValue == kInputAccept && !(mFlags & kReportOnChange))
    {
        PlayGUISound(GUISound::Accept);
    }
    return ListWidget::OnInput(event);
}
}
