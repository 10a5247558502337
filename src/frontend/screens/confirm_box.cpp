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
struct Question
{
    const char *mTextKey;
    void (*mOnYes)() = nullptr;
    void (*mOnNo)() = nullptr;
    u32 mDeclineAfter = 0;       // seconds until no answer counts as a no; 0: never
    NameHash mFirstChoice = 0;   // as in MessageBox
    const char16_t *mName = u""; // a name that the question mentions
    bool mIsOfOthers = false;
    bool mUndoesUnanswered = false; // counts as a no if the box is removed without an answer
};

class ConfirmBox final : public MessageBox
{
public:
    explicit ConfirmBox(const Question &question)
        : MessageBox(YesNo, kUsualPriority, HashName(question.mTextKey)), mQuestion(question)
    {
        mFirstChoice = question.mFirstChoice;
        FormatWideString(mName, std::size(mName), u"%s", question.mName);
    }

    Result OnAccept() override { return IsTooEarly() ? Result::Keep : Answer(mQuestion.mOnYes); }
    Result OnDecline() override
    {
        const bool isHaste = !IsOfOthers() && mFirstChoice == kYes && IsBackPressed();
        return IsTooEarly() ? Result::Keep : Answer(isHaste ? mQuestion.mOnYes : mQuestion.mOnNo);
    }
    Result Poll() override { return mQuestion.mDeclineAfter != 0 && GetTimeLeft() == 0 ? OnDecline() : Result::Keep; }
    bool PopulateText() override
    {
        const char16_t *found = FindText(mTextCategory, mTextKey);
        const char16_t *question = found ? found : u"Confirm?";
        const char16_t *seconds =
            mQuestion.mDeclineAfter != 0 ? FindText(mTextCategory, HashName("Question.Seconds")) : nullptr;
        char16_t text[256];
        if (seconds)
        {
            char16_t left[64];
            FormatWideString(left, std::size(left), seconds, (GetTimeLeft() + 999) / 1000);
            return FormatWideString(text, std::size(text), u"%s\n%s", question, left) && ConsolePrintLine(text);
        }
        const bool hasName = mName[0] && FormatWideString(text, std::size(text), question, mName);
        return ConsolePrintLine(hasName ? text : question);
    }
    void OnQueued() override { sQueued = this; }
    void OnRemoved() override
    {
        Forget();
        if (std::exchange(mQuestion.mUndoesUnanswered, false))
        {
            mQuestion.mOnNo();
        }
    }
    ~ConfirmBox() override { Forget(); }

    bool IsOfOthers() const { return mQuestion.mIsOfOthers; }

    static inline ConfirmBox *sQueued = nullptr; // owned by the queue of message boxes

private:
    Result Answer(void (*action)())
    {
        mQuestion.mUndoesUnanswered = false;
        if (action)
        {
            action();
        }
        return Result::Remove;
    }

    /// Returns the milliseconds until no answer counts as a no.
    u32 GetTimeLeft() const
    {
        const u32 limit = mQuestion.mDeclineAfter * 1000;
        const u32 time = gFrameTimer.mMilliseconds - mShownTime;
        return limit > time ? limit - time : 0;
    }

    static bool IsBackPressed()
    {
        return IsInputButtonDown(kKeyboardMouse, kKeyEscape) || IsInputButtonDown(kFirstPad, kPadB);
    }

    bool IsTooEarly() const { return IsOfOthers() && HasJustCome(); }

    void Forget() { sQueued = sQueued == this ? nullptr : sQueued; }

    Question mQuestion;
    char16_t mName[64]; // the question's own may be gone by now
};
}

static void Ask(const Question &question)
{
    if (!FindMenuPage(kMessageBoxPage))
    {
        if (question.mOnYes)
        {
            question.mOnYes();
        }
        return;
    }
    ConfirmBox *before = ConfirmBox::sQueued;
    ShowMessageBox(*new ConfirmBox(question), true);
    if (before)
    {
        FinishMessageBox(*before); // only now, or the page would close
    }
}

void ShowConfirmBox(const char *textKey, void (*onYes)(), void (*onNo)())
{
    Ask({.mTextKey = textKey, .mOnYes = onYes, .mOnNo = onNo, .mUndoesUnanswered = onNo != nullptr});
}

void ShowTrialBox(const char *textKey, void (*undo)(), u32 undoAfter)
{
    Ask({.mTextKey = textKey, .mOnNo = undo, .mDeclineAfter = undoAfter, .mUndoesUnanswered = true});
}

void ShowConfirmBoxOfOthers(const char *textKey, void (*onYes)(), void (*onNo)(), u32 declineAfter, bool isYesFirst)
{
    Ask({.mTextKey = textKey,
         .mOnYes = onYes,
         .mOnNo = onNo,
         .mDeclineAfter = declineAfter,
         .mFirstChoice = isYesFirst ? kYes : 0,
         .mIsOfOthers = true});
}

void ShowConfirmBoxAbout(const char *textKey, const char16_t *name, void (*onYes)())
{
    Ask({.mTextKey = textKey, .mOnYes = onYes, .mName = name});
}

void ShowKeepBox(const char *textKey, void (*onYes)(), void (*onNo)())
{
    Ask({.mTextKey = textKey, .mOnYes = onYes, .mOnNo = onNo, .mFirstChoice = kYes});
}

void DropConfirmBox()
{
    if (ConfirmBox::sQueued && !ConfirmBox::sQueued->IsOfOthers())
    {
        FinishMessageBox(*ConfirmBox::sQueued);
    }
}
}
