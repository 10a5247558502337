// Creates stages by the class names in the attribute "Type" of presets.

#include "game/cameras/bulletcam/stages/hit_stages.h"
#include "game/cameras/bulletcam/stages/start_up_stage.h"
#include "game/cameras/bulletcam/stages/travel_stages.h"
#include "resources/blueprints/blueprints.h"

#include <new>

namespace Kovra
{
namespace
{
struct StageType
{
    NameHash mName;
    BulletCamShot *(*mCreate)(BulletCam &owner);
};
}

template <class Stage>
static BulletCamShot *CreateStage(BulletCam &owner)
{
    return new (std::nothrow) Stage(owner);
}

static constexpr StageType kStageTypes[] = {
    {HashName("StartUp"), CreateStage<StartUpStage>},
    {HashName("Travel"), CreateStage<TravelStage>},
    {HashName("TravelVictim"), CreateStage<TravelVictimStage>},
    {HashName("HitOrbit"), CreateStage<HitOrbitStage>},
    {HashName("HitDolly"), CreateStage<HitDollyStage>},
    {HashName("HitVictim"), CreateStage<HitVictimStage>},
    {HashName("HitHold"), CreateStage<HitHoldStage>},
};

BulletCamShot *CreateBulletCamStage(const Blueprint *preset, BulletCam &owner)
{
    const NameHash name = GetBlueprintInt(preset, HashName("Type"), 0);
    for (const StageType &type : kStageTypes)
    {
        if (type.mName == name)
        {
            return type.mCreate(owner);
        }
    }
    return nullptr;
}
}
