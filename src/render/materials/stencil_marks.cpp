#include "render/materials/stencil_marks.h"

#include "core/time/frame_timer.h"
#include "platform/graphics/graphics.h"
#include "render/core/states.h"

namespace Kovra
{
namespace
{
constexpr u8 kMark = 0x10;
constexpr u32 kClassScale = 8; // from a class to its reference, of which only the mark's bit counts

constexpr StencilFace kNever = {.mCompare = CompareTest::Never};
constexpr StencilFace kReplace = {.mPass = StencilOp::Replace};

constexpr DepthState MakeState(bool test, bool write, const StencilFace &front, const StencilFace &back = kNever)
{
    return {.mTest = test,
            .mWrite = write,
            .mCompare = CompareTest::LessEqual,
            .mStencil = true,
            .mReadMask = kMark,
            .mWriteMask = kMark,
            .mFront = front,
            .mBack = back};
}

constexpr DepthState kPlain = {.mCompare = CompareTest::LessEqual};
constexpr DepthState kTag = MakeState(true, true, kReplace);
constexpr DepthState kSilhouette = MakeState(false, false, kReplace);
constexpr DepthState kWhereMarked = MakeState(true, false, {.mCompare = CompareTest::Equal});
constexpr DepthState kWhereUnmarked = MakeState(false, false, {.mCompare = CompareTest::NotEqual});

struct StencilMarks
{
    StencilMarkMode mMode = StencilMarkMode::Mark;
    bool mIsOverridden = false;
    bool mHasTagged = false; // in this frame
    u32 mFrame = 0;
};
}

bool (*gIsCutscenePlaying)() = nullptr;
static StencilMarks sMarks;

void SetStencilMarkMode(StencilMarkMode mode)
{
    sMarks.mMode = mode;
}

void SetStencilMarkOverride(bool isOn)
{
    sMarks.mIsOverridden = isOn;
}

static void TagByClass(i32 firstClass, i32 secondClass)
{
    if (sMarks.mFrame != gFrameTimer.mFrameCounter)
    {
        sMarks.mFrame = gFrameTimer.mFrameCounter;
        sMarks.mHasTagged = false;
    }
    const u32 classes = (firstClass == -1 ? 0u : u32(firstClass)) | (secondClass == -1 ? 0u : u32(secondClass));
    const bool isInCutscene = gIsCutscenePlaying && gIsCutscenePlaying();
    const u32 tag = (isInCutscene ? classes : classes & 1) * kClassScale;
    if (firstClass == -1 || (tag == 0 && !sMarks.mHasTagged))
    {
        gContext->SetDepth(kPlain);
        return;
    }
    sMarks.mHasTagged = true;
    gContext->SetDepth(kTag, static_cast<u8>(tag));
}

void StencilMarkHook(i32 firstClass, i32 secondClass)
{
    if (sMarks.mIsOverridden)
    {
        gContext->SetDepth(kSilhouette, kMark);
        SetBlendMode(BlendMode::Keep);
    }
    else if (sMarks.mMode == StencilMarkMode::Mark)
    {
        TagByClass(firstClass, secondClass);
    }
    else
    {
        gContext->SetDepth(sMarks.mMode == StencilMarkMode::WhereMarked ? kWhereMarked : kWhereUnmarked, kMark);
    }
}
}
