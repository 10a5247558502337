#include "entity/core/entity_lists.h"
#include "entity/core/base_entity.h"
#include "scenes/cutscene.h"
#include "scenes/cutscene_controller.h"
#include "tests/program/look.h"
#include "tests/program/player.h"
namespace Kovra
{
TEST(Debug, DISABLED_Now)
{
    GameDriver game({.mWidth = 320, .mHeight = 240, .mDrawsWorld = false, .mHasScenes = true});
    EXPECT_TRUE(game.ReachFrontEnd() && game.Run(kStartFort));
    for (int i = 0; i < 60; ++i)
    {
        game.Frame(0.1f);
        if (i % 10 == 0 || FindCutscene(HashName("Opening")))
        {
            const CutsceneObject *scene = FindCutscene(HashName("Opening"));
            const BaseEntity *entity = FindEntity(2480);
            printf("%d state %d scene %d playing %d time %f entity %d client %d\n", i, (int)GetLevelState(), scene != nullptr,
                   scene && scene->IsPlaying(), scene ? double(scene->GetTime()) : 0, entity ? entity->GetClassId() : -1, FindClientObject(2480) != nullptr);
        }
    }
    printf("%s\n", game.TakeOutput().c_str());
}
}
