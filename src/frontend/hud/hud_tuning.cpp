#include "frontend/hud/hud_tuning.h"

#include "resources/blueprints/blueprints.h"

namespace Kovra
{
HUDTuning gHUDTuning;

void ReadHUDTuning()
{
    const Blueprint *blueprint = FindBlueprint(kHUDCategory, kHUDTuningName);
    if (!blueprint)
    {
        return;
    }
    struct Row
    {
        const char *mName;
        f32 HUDTuning::*mValue;
    };
    static constexpr Row kRows[] = {{"WeaponTime", &HUDTuning::mWeaponTime},
                                    {"ReticuleAngle", &HUDTuning::mReticuleAngle},
                                    {"ScopeTime", &HUDTuning::mScopeTime},
                                    {"InfoPromptTime", &HUDTuning::mInfoPromptTime},
                                    {"SpecialPromptTime", &HUDTuning::mSpecialPromptTime},
                                    {"TutorialTime", &HUDTuning::mTutorialTime},
                                    {"ObjectiveTime", &HUDTuning::mObjectiveTime},
                                    {"ObjectiveLineDelay", &HUDTuning::mObjectiveLineDelay},
                                    {"SupplyDistance", &HUDTuning::mSupplyDistance},
                                    {"LargestWind", &HUDTuning::mLargestWind}};
    const HUDTuning first;
    for (const Row &row : kRows)
    {
        gHUDTuning.*row.mValue = GetBlueprintFloat(blueprint, HashName(row.mName), first.*row.mValue);
    }
    gHUDTuning.mSearchPicture = GetBlueprintInt(blueprint, HashName("SearchPicture"), 0);
    gHUDTuning.mRevivalPicture = GetBlueprintInt(blueprint, HashName("RevivalPicture"), 0);
    gHUDTuning.mNoticedSound = GetBlueprintInt(blueprint, HashName("NoticedSound"), 0);
    gHUDTuning.mLostSound = GetBlueprintInt(blueprint, HashName("LostSound"), 0);
    gHUDTuning.mNewObjectiveSound = GetBlueprintInt(blueprint, HashName("NewObjectiveSound"), 0);
    gHUDTuning.mDoneObjectiveSound = GetBlueprintInt(blueprint, HashName("DoneObjectiveSound"), 0);
    gHUDTuning.mFriendLostSound = GetBlueprintInt(blueprint, HashName("FriendLostSound"), 0);
    gHUDTuning.mFriendDownSound = GetBlueprintInt(blueprint, HashName("FriendDownSound"), 0);
    gHUDTuning.mFriendUpSound = GetBlueprintInt(blueprint, HashName("FriendUpSound"), 0);
    gHUDTuning.mMostActionPrompts =
        GetBlueprintInteger(blueprint, HashName("MostActionPrompts"), first.mMostActionPrompts);
    if (gHUDTuning.mReticuleAngle == 0)
    {
        gHUDTuning.mReticuleAngle = first.mReticuleAngle;
    }
}
}
