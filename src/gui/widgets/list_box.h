#pragma once

// A list whose entries are copies of templates, filled by console commands (elements/row_content.h).
//
//     ListBoxEntry &model = list.GetTemplate(0);          // gets texts and pictures as children, each with an id
//     list.mContentCommands.SetCommand(textId, "Lobby.PlayerName");
//     list.mEntryCapacity = 16;
//
// The entries follow each other along a direction. Lengths are designed units along it, scroll positions count entries.
//
// Commands run for the entries in sight and for the last one, in any order. Data that all rows need, such as a sorted
// list of players, belongs into the game's own update or into mRefreshCommand.
//
//     list_box.cpp         entries, selection and the frame
//     list_box_layout.cpp  lengths, places and scrolling
//     list_box_input.cpp
//     list_box_record.cpp

#include "gui/elements/row_content.h"
#include "gui/widgets/list_box_entry.h"
#include "gui/widgets/list_widget.h"
#include "gui/widgets/scrolling.h"

namespace Kovra
{
class ListBox final : public ListWidget
{
public:
    enum Flags : u32
    {
        WrapsAround = 0x001,
        Carousel = 0x002,     // the selection stays in the middle and the entries move
        SelectsFirst = 0x004, // when the page opens. A list for one entry scrolls through that entry
        RefreshesAlways = 0x020,
        SelectsNone = 0x080, // when the page opens
        NotCentred = 0x200,  // carousels
        NeedsClick = 0x400   // the pointer selects nothing by moving
    };

    static constexpr u32 kMostTemplates = 255;

    ListBox();
    ~ListBox() override;

    void Draw(u32 stateMask) override;
    void Update(f32 seconds) override;
    u32 ProcessInput(const GUIInput &input) override;
    void SetName(const char *name) override;
    void SetDesignRect(const Rect &rect) override;
    /// Returns the rectangle around the entries in sight.
    Rect GetScreenRect() override;
    bool OnShow(const GUIEvent &event) override;
    bool OnInput(const GUIEvent &event) override;
    void TransferFields(RecordFields &fields, u32 version) const override;
    void CopyFrom(const GUIObject &source) override;
    void SelectItem(i32 index) override { SetListBoxSelection(index); }

    /// Selects an entry and scrolls to it.
    void SetListBoxSelection(i32 index);
    /// Changes mEntryCapacity at any time, to at most kMostItems. The next update fills the entries again.
    void SetListBoxEntryCount(u32 count);
    /// Index of the first entry in sight, with a fraction while the list moves.
    f32 GetScroll() const { return mScroll.GetPosition(); }

    /// Returns the first template if there is none with this index. There always is a first one.
    ListBoxEntry &GetTemplate(u32 index) const { return *mTemplates[index < mTemplates.GetCount() ? index : 0]; }
    /// Returns null if there are too many.
    ListBoxEntry *AddTemplate();

    u32 mEntryCapacity = 0; // number of entries, created when the page first opens
    u32 mListFlags = 0;
    Vector2 mDirection{0, 1};
    f32 mEntrySpacing = 0;
    Vector2 mEntryMargin; // around what an entry shows, for the pointer
    Vector2 mEntryOffset; // stored only
    bool mRevealFirstRow = false;

    // All of these commands get an entry's index as argument.
    RowCommands mContentCommands;
    RowCommands mVisibilityCommands;
    GUICommandBinding mTemplateCommand;         // prints the index of its template
    GUICommandBinding mSelectedTemplateCommand; // replaces it for the selected entry

    GUICommandBinding mRefreshCommand; // prints 1 when the entries must be filled again, 0 when not
    GUIVariableRef mSelectionSource;   // read when the page opens
    GUIVariableRef mSelectionTarget;   // follows the selection
    GUIVariableRef mScrollSource;      // number of entries in sight before the selected one
    ScrollControls mControls{*this};

    // Set by a drop-down.
    bool mInDropDown = false;
    bool mWriteSelection = true;

protected:
    void MakeItems() override;
    void PlaceItems() override;

private:
    ListBoxEntry &GetEntry(u32 index) const { return static_cast<ListBoxEntry &>(*mItems[index]); }
    bool IsCarousel() const { return mListFlags & Carousel; }
    bool IsRing() const { return IsCarousel() && mListFlags & WrapsAround; }
    i32 GetLastIndex() const { return static_cast<i32>(mFilledCount) - 1; }

    // list_box.cpp
    u32 AskTemplate(u32 index);
    ListBoxEntry *MakeEntry(u32 templateIndex) const;
    void OpenEntry(u32 index);
    bool MatchTemplate(u32 index);
    bool WantsRefresh();
    bool FillEntry(u32 index);
    u32 FindEndOfContent();
    u32 FillEntriesInSight(u32 count);
    void RefreshEntries();
    void ChangeSelection(i32 index);
    void WriteSelection() const;
    void UpdateEntryStates();
    void UpdateControls(f32 seconds);

    // list_box_layout.cpp
    f32 GetLengthOf(const Rect &rect) const;
    f32 EntryLength(i32 index) const;
    f32 GetEntryStart(f32 position) const;
    f32 GetScrollOffset(f32 position) const;
    f32 MaxScrollStart() const;
    bool IsInView(const Rect &rect) const;
    bool ShowsSingleEntry() const;
    bool ScrollsOneEntry() const;
    f32 GetContentOfOneEntry() const;
    void ScrollToEntry(f32 position);
    void KeepSelectionVisible();
    void StepFling(f32 seconds);
    void UpdateScroll(f32 seconds);
    template <class Visit>
    void VisitPlaces(Visit &&visit) const;
    void FindEntriesInSight();

    // list_box_input.cpp
    u32 GetStepFlag(bool isNext) const;
    void StepThroughEntry(i32 steps);
    bool StepSelection(const GUIInput &input, bool isNext);
    u32 UseControls(const GUIInput &input);
    void DragTo(f32 position);
    void Fling(const GUIInput &input);
    void TurnWheel(i32 notches);
    u32 PointAtEntries(const GUIInput &input);

    // list_box_record.cpp
    void DeleteTemplates();
    void TransferTemplates(RecordFields &fields, u32 version) const;
    void ReadTemplate(Stream &stream, u32 index);

    DynamicArray<ListBoxEntry *> mTemplates; // owned
    SmoothScroll mScroll;
    f32 mFlingSpeed = 0; // designed units a second
    i32 mPreviousSelection = kNoSelection;
    u32 mSelectedBaseTemplate = 0; // of the selected entry, if it weren't selected
    f32 mSelectionGrowth = 1;      // from 0 to 1, while it takes the length of its own template
    bool mIsPopulated = false;     // since the page opened
    bool mIsLayoutDirty = true;
};

/// Returns null for objects of other types.
inline ListBox *AsListBox(GUIObject *object)
{
    return object && object->GetGUIObjectType() == GUIType::ListBox ? static_cast<ListBox *>(object) : nullptr;
}
}
