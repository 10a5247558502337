#include "platform/graphics/constant_branches.h"

#define SPV_ENABLE_UTILITY_CODE
#include <glslang/SPIRV/spirv.hpp>

#include <algorithm>
#include <initializer_list>
#include <unordered_set>

namespace Kovra
{
namespace
{
constexpr u32 kHeaderWords = 5;
constexpr u32 kIdBoundWord = 3;

/// Data for the changes. Places are word indices from the start of the code.
struct Survey
{
    struct Branch
    {
        u32 mPlace;
        u32 mMergePlace; // of the merge instruction, which must stay just in front of it; without one its own
    };

    List<Branch> mBranches; // whose condition comes from a constant buffer, wholly or in part
    u32 mEntryPoint = 0;
    u32 mFirstDecoration = 0;
    u32 mFirstFunction = 0;
    u32 mBoolType = 0; // ids; 0: not declared
    u32 mUintType = 0;
};
}

static spv::Op GetOp(u32 word)
{
    return static_cast<spv::Op>(word & spv::OpCodeMask);
}

static u32 GetLength(u32 word)
{
    return word >> spv::WordCountShift;
}

/// A literal operand may be taken for an id, which at worst hides a branch without need.
static void FollowConstants(const u32 *word, std::unordered_set<u32> &fromConstants)
{
    bool hasResult = false;
    bool hasType = false;
    spv::HasResultAndType(GetOp(*word), &hasResult, &hasType);
    if (!hasResult || !hasType || GetLength(*word) < 4)
    {
        return;
    }
    const auto isFromConstants = [&](u32 id) { return fromConstants.contains(id); };
    if (GetOp(*word) == spv::OpVariable ? word[3] == spv::StorageClassUniform
                                        : std::any_of(word + 3, word + GetLength(*word), isFromConstants))
    {
        fromConstants.insert(word[2]);
    }
}

/// Returns false if there is nothing to hide, or the code is damaged.
static bool MakeSurvey(const List<u32> &code, Survey &survey)
{
    std::unordered_set<u32> fromConstants;
    for (u32 place = kHeaderWords, last = place; place < code.GetCount(); last = place, place += GetLength(code[place]))
    {
        const u32 *word = &code[place];
        const spv::Op op = GetOp(*word);
        const u32 length = GetLength(*word);
        if (length == 0 || length > code.GetCount() - place)
        {
            return false;
        }
        FollowConstants(word, fromConstants);
        if ((op == spv::OpBranchConditional || op == spv::OpSwitch) && length > 1 && fromConstants.contains(word[1]))
        {
            const bool hasMerge = GetOp(code[last]) == spv::OpSelectionMerge || GetOp(code[last]) == spv::OpLoopMerge;
            survey.mBranches.Add({place, hasMerge ? last : place});
        }
        else if (op == spv::OpEntryPoint)
        {
            survey.mEntryPoint = place;
        }
        else if (op == spv::OpDecorate && !survey.mFirstDecoration)
        {
            survey.mFirstDecoration = place;
        }
        else if (op == spv::OpFunction && !survey.mFirstFunction)
        {
            survey.mFirstFunction = place;
        }
        else if (op == spv::OpTypeBool && length == 2)
        {
            survey.mBoolType = word[1];
        }
        else if (op == spv::OpTypeInt && length == 4 && word[2] == 32 && word[3] == 0)
        {
            survey.mUintType = word[1];
        }
    }
    return survey.mBranches.GetCount() != 0 && survey.mEntryPoint && survey.mFirstDecoration && survey.mFirstFunction;
}

/// Moves `place` behind the new instruction.
static void Insert(List<u32> &code, u32 &place, spv::Op op, std::initializer_list<u32> operands)
{
    code.Insert(place++, static_cast<u32>(operands.size() + 1) << spv::WordCountShift | op);
    for (const u32 operand : operands)
    {
        code.Insert(place++, operand);
    }
}

static u32 TakeId(List<u32> &code)
{
    return code[kIdBoundWord]++;
}

/// Changes a selector to selector + view, and a condition to condition == (view == 0).
static void HideBranch(List<u32> &code, const Survey::Branch &branch, u32 boolType, u32 uintType, u32 view, u32 zero)
{
    const u32 decider = code[branch.mPlace + 1];
    const bool isSwitch = GetOp(code[branch.mPlace]) == spv::OpSwitch;
    const u32 index = TakeId(code);
    const u32 hidden = TakeId(code);
    code[branch.mPlace + 1] = hidden;
    u32 place = branch.mMergePlace;
    Insert(code, place, spv::OpLoad, {uintType, index, view});
    if (isSwitch)
    {
        Insert(code, place, spv::OpIAdd, {uintType, hidden, decider, index});
        return;
    }
    const u32 isFirst = TakeId(code);
    Insert(code, place, spv::OpIEqual, {boolType, isFirst, index, zero});
    Insert(code, place, spv::OpLogicalEqual, {boolType, hidden, decider, isFirst});
}

// Works from the end to the start, so that the positions of the remaining branches stay valid.
void HideConstantBranches(List<u32> &code, bool isPixelShader)
{
    Survey survey;
    if (!MakeSurvey(code, survey))
    {
        return;
    }
    const u32 uintType = survey.mUintType ? survey.mUintType : TakeId(code);
    const u32 pointerType = TakeId(code);
    const u32 view = TakeId(code);
    const u32 zero = TakeId(code);
    for (u32 i = survey.mBranches.GetCount(); i-- > 0;)
    {
        HideBranch(code, survey.mBranches[i], survey.mBoolType, uintType, view, zero);
    }

    u32 place = survey.mFirstFunction;
    if (!survey.mUintType)
    {
        Insert(code, place, spv::OpTypeInt, {uintType, 32, 0});
    }
    Insert(code, place, spv::OpTypePointer, {pointerType, spv::StorageClassInput, uintType});
    Insert(code, place, spv::OpVariable, {pointerType, view, spv::StorageClassInput});
    Insert(code, place, spv::OpConstant, {uintType, zero, 0});

    place = survey.mFirstDecoration;
    Insert(code, place, spv::OpDecorate, {view, spv::DecorationBuiltIn, spv::BuiltInViewIndex});
    if (isPixelShader)
    {
        Insert(code, place, spv::OpDecorate, {view, spv::DecorationFlat});
    }

    code.Insert(survey.mEntryPoint + GetLength(code[survey.mEntryPoint]), view); // the entry point lists all it uses
    code[survey.mEntryPoint] += 1 << spv::WordCountShift;
    place = kHeaderWords;
    Insert(code, place, spv::OpCapability, {spv::CapabilityMultiView});
}
}
