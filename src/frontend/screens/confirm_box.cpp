#include "frontend/screens/confirm_box.h"

#include "core/console/print.h"
#include "core/input/devices.h"
#include "core/input/key_codes.h"
#include "core/text/format.h"
#include "core/time/frame_timer.h"
#include "gui/core/message_box.h"
#include "gui/core/message_box_page.h"
#include "gui/core/page_registry.h"
#include "resources/text/text_tables.h"

#include <iterator>
#include <utility>

namespace Kovra
{
static constexpr NameHash kYes = HashName("MessageBox.Yes");

namespace
{
class ConfirmBox final : public MessageBox
{
public:
    ConfirmBox(NameHash textKey, void (*onYes)(), void (*onNo)(), u32 declineAfter)
        : MessageBox(YesNo, kUsualPriority, textKey), mOnYes(onYes), mOnNo(onNo), mDeclineAfter(declineAfter * 1000)
    {
    }

    Result OnAccept() override { return IsTooEarly() ? Result::Keep : Answer(mOnYes); }
    Result OnDecline() override
    {
        const bool isHaste = !mIsOfOthers && mFirstChoice == kYes && IsBackPressed();
        return IsTooEarly() ? Result::Keep : Answer(isHaste ? mOnYes : mOnNo);
    }
    Result Poll() override { return mDeclineAfter != 0 && GetTimeLeft() == 0 ? OnDecline() : Result::Keep; }
    bool PopulateText() override
    {
        const char16_t *question = FindText(mTextCategory, mTextKey);
        const char16_t *seconds = mDeclineAfter != 0 ? FindText(mTextCategory, HashName("Question.Seconds")) : nullptr;
        char16_t text[256];
        if (question && seconds)
        {
            char16_t left[64];
            FormatWideString(left, std::size(left), seconds, (GetTimeLeft() + 999) / 1000);
            return FormatWideString(text, std::size(text), u"%s\n%s", question, left) && ConsolePrintLine(text);
        }
        return question && mName[0] ? FormatWideString(text, std::size(text), question, mName) && ConsolePrintLine(text)
                                    : MessageBox::PopulateText();
    }
    void OnQueued() override { sQueued = this; }
    void OnRemoved() override
    {
        Forget();
        if (std::exchange(mUndoesUnanswered, false))
        {
            mOnNo();
        }
    }
    ~ConfirmBox() override { Forget(); }

    static inline ConfirmBox *sQueued = nullptr; // owned by the queue of message boxes
    char16_t mName[64] = u"";                    // a name that the question mentions
    bool mIsOfOthers = false;
    bool mUndoesUnanswered = false; // counts as a no if the box is removed without an answer

private:
    Result Answer(void (*action)())
    {
        mUndoesUnanswered = false;
        if (action)
        {
            action();
        }
        return Result::Remove;
    }

    /// Returns the milliseconds until no answer counts as a no.
    u32 GetTimeLeft() const
    {
        const u32 time = gFrameTimer.mMilliseconds - mShownTime;
        return mDeclineAfter > time ? mDeclineAfter - time : 0;
    }

    static bool IsBackPressed()
    {
        return IsInputButtonDown(kKeyboardMouse, kKeyEscape) || IsInputButtonDown(kFirstPad, kPadB);
    }

    bool IsTooEarly() const { return mIsOfOthers && HasJustCome(); }

    void Forget() { sQueued = sQueued == this ? nullptr : sQueued; }

    void (*mOnYes)();
    void (*mOnNo)();
    u32 mDeclineAfter; // milliseconds; 0: never
};
}

static void Ask(const char *textKey, void (*onYes)(), void (*onNo)(), u32 declineAfter, NameHash firstChoice,
                const char16_t *name = u"", bool isOfOthers = false, bool undoesUnanswered = false)
{
    if (!FindMenuPage(kMessageBoxPage))
    {
        if (onYes)
        {
            onYes();
        }
        return;
    }
    ConfirmBox *before = ConfirmBox::sQueued;
    auto *box = new ConfirmBox(HashName(textKey), onYes, onNo, declineAfter);
    box->mFirstChoice = firstChoice;
    box->mIsOfOthers = isOfOthers;
    box->mUndoesUnanswered = undoesUnanswered;
    FormatWideString(box->mName, std::size(box->mName), u"%s", name);
    ShowMessageBox(*box, true);
    if (before)
    {
        FinishMessageBox(*before); // only now, or the page would close
    }
}

void ShowConfirmBox(const char *textKey, void (*onYes)(), void (*onNo)())
{
    Ask(textKey, onYes, onNo, 0, 0, u"", false, onNo != nullptr);
}

void ShowTrialBox(const char *textKey, void (*undo)(), u32 undoAfter)
{
    Ask(textKey, nullptr, undo, undoAfter, 0, u"", false, true);
}

void ShowConfirmBoxOfOthers(const char *textKey, void (*onYes)(), void (*onNo)(), u32 declineAfter, bool isYesFirst)
{
    Ask(textKey, onYes, onNo, declineAfter, isYesFirst ? kYes : 0, u"", true);
}

void ShowConfirmBoxAbout(const char *textKey, const char16_t *name, void (*onYes)())
{
    Ask(textKey, onYes, nullptr, 0, 0, name);
}

void ShowKeepBox(const char *textKey, void (*onYes)(), void (*onNo)())
{
    Ask(textKey, onYes, onNo, 0, kYes);
}

void DropConfirmBox()
{
    if (ConfirmBox::sQueued && !ConfirmBox::sQueued->mIsOfOthers)
    {
        FinishMessageBox(*ConfirmBox::sQueued);
    }
}
}
