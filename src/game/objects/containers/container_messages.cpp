#include "game/objects/containers/container_messages.h"

#include <algorithm>

namespace Kovra
{
static constexpr u8 kFirstStateCode = 2;

static const CompoundTemplate *FindCompoundTemplate(u32 templateId)
{
    const ObjectTemplate *objectTemplate = FindTypedRecordById(templateId);
    return objectTemplate && objectTemplate->mType == WorldObjectType::Compound
               ? static_cast<const CompoundTemplate *>(objectTemplate)
               : nullptr;
}

StateCodes EncodeStateWords(const StateWords &words, u32 templateId)
{
    const CompoundTemplate *compound = FindCompoundTemplate(templateId);
    StateCodes codes;
    for (u32 i = 0; i < words.mCount; ++i)
    {
        const NameHash word = words.mWords[i];
        codes.mCodes[i] = word == kStateOn;
        for (u32 state = 0; compound && word != 0 && word != kStateOn && state < compound->mStates.GetCount(); ++state)
        {
            if (compound->mStates[state].mName == word && state + kFirstStateCode <= 255)
            {
                codes.mCodes[i] = static_cast<u8>(state + kFirstStateCode);
                break;
            }
        }
    }
    return codes;
}

StateWords DecodeStateWords(const StateCodes &codes, u32 count, u32 templateId)
{
    const CompoundTemplate *compound = FindCompoundTemplate(templateId);
    StateWords words;
    words.mCount = std::clamp<u32>(count, 1, StateWords::kMost);
    for (u32 i = 0; i < words.mCount; ++i)
    {
        const u32 code = codes.mCodes[i], state = code - kFirstStateCode;
        words.mWords[i] = code == 1 ? kStateOn
                          : code > 1 && compound && state < compound->mStates.GetCount()
                              ? compound->mStates[state].mName
                              : kStateOff;
    }
    return words;
}

bool MergeMemberStateWords(StateWords &words, u32 &flags, const StateWords &newWords, u32 mask)
{
    bool isChanged = false;
    for (u32 i = 0; i < std::min(words.mCount, newWords.mCount); ++i)
    {
        const u32 on = 1u << i, off = 1u << (i + 16);
        const u32 wanted = mask & on ? on : mask & off;
        if (newWords.mWords[i] == 0 || wanted == 0 || (words.mWords[i] == newWords.mWords[i] && flags & wanted))
        {
            continue;
        }
        words.mWords[i] = newWords.mWords[i];
        flags = (flags & ~(on | off)) | wanted;
        isChanged = true;
    }
    flags |= mask & 0x80000000;
    return isChanged;
}
}
