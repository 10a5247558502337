#include "animation/animation.h"

#include "animation/animation_clip.h"
#include "animation/animation_template.h"
#include "animation/character/stance_table.h"
#include "animation/facial_animation.h"
#include "animation/ik_chain_set.h"
#include "animation/weight_modifier.h"
#include "render/core/view.h"
#include "resources/tags/value_selector.h"

namespace Kovra
{
void StartAnimation()
{
    RegisterTagTable();
    RegisterValueSelectors();
    RegisterAnimationClips();
    RegisterAnimTemplates();
    RegisterPoseTables();
    RegisterIkChainSets();
    RegisterFaces();
}

void ResetAnimationForLevel()
{
    for (TagIndex *index : {&GetClipTagIndex(), &GetTemplateTagIndex(), &GetSelectorTagIndex()})
    {
        index->ForgetAnswers();
    }
}

void UpdateAnimation()
{
    const RenderView &view = GetCurrentView();
    gAnimationView = {view.mPosition, view.mVertical.mAngle};
}

void StopAnimation()
{
    ClearFaces();
    DestroyAllIkChainSets();
    ClearPoseTables();
    ClearAnimTemplates();
    ClearAnimationClips();
    ClearValueSelectors();
    ClearTagTable();
}
}
