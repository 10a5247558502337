#include "data/column/column_scenes.h"

#include "core/text/name_hash.h"
#include "data/column/convoy.h"
#include "data/column/valley.h"
#include "data/effects/effect_parts.h"
#include "data/fort/fort_plan.h"
#include "data/level/glows.h"
#include "data/level/scene_kit.h"
#include "entity/classes/effects/dynamic_light.h"
#include "entity/classes/effects/pfx_effect.h"
#include "entity/core/entity_record.h"
#include "entity/messages/entity_message.h"
#include "scenes/cutscene_chunks.h"
#include "scenes/cutscene_controller.h"
#include "scenes/screen_events.h"

#include <utility>

namespace Kovra
{
namespace
{
constexpr EntityId kOpeningId = 2480, kClosingId = 2481, kGlowId = 2482, kFlameId = 2483, kFarGlowId = 2490;
constexpr char kOpening[] = "ColumnOpening", kClosing[] = "ColumnClosing";
constexpr Vector3 kLamp = kFortInValley + kFortLamp;
constexpr f32 kGoesOut = 2.8f, kLorries = 6, kEndOfOpening = 15.7f; // seconds
constexpr f32 kHill = 5.5f, kEndOfClosing = 11;
}

void WriteColumnLamp(Stream &file)
{
    DynamicLight glow(kGlowId);
    glow.SetDefinition(MakeBeaconLight({kLamp + At(0.6f, 0, 0.4f), 2.2f, 20, 10}));
    WriteEntityChunk(glow, 0, file);

    LightDefinition inMist = MakeBeaconLight({kLamp + At(0, 0, 1.5f), 6, 1, 40});
    inMist.mColour = {1, 0.5f, 0.16f};
    DynamicLight farGlow(kFarGlowId);
    farGlow.SetDefinition(inMist);
    farGlow.SetEntityEnabled(false);
    WriteEntityChunk(farGlow, 0, file);

    PfxEffect flame(kFlameId);
    flame.mPlace.mEffect = HashName(kBeaconEffect);
    flame.mPlace.mPosition = kLamp;
    flame.mPlace.SetOrientation(MatrixFromDirection(kWorldUp));
    WriteEntityChunk(flame, 0, file);
}

void SwitchColumnLamp(EventLinkSet &links, bool isLit)
{
    for (const EntityId part : {kGlowId, kFlameId})
    {
        links.AddLink(isLit ? MessageId::Activate : MessageId::Deactivate, part);
    }
}

void SwitchFarGlow(EventLinkSet &links, bool isSeen)
{
    links.AddLink(isSeen ? MessageId::Activate : MessageId::Deactivate, kFarGlowId);
}

static void WriteOpening(Stream &file, EventLinkSet &&atStart)
{
    CutsceneObject scene(kOpening);
    scene.mDuration = kEndOfOpening;
    scene.mFlags |= CutsceneObject::StartsItself;
    scene.AddEvent<FadeScreenEvent>(0).mSeconds = 1.6f;
    SwitchColumnLamp(scene.AddEvent<FireLinksEvent>(kGoesOut).mLinks, false);
    AddShot(scene,
            {.mName = "Lamp",
             .mStart = 0,
             .mEnd = kLorries,
             .mFrom = kLamp + At(15, 4, 1.2f), // against the sunset
             .mTo = kLamp + At(14, 3.6f, 1.4f),
             .mLookFrom = kLamp + At(0.6f, -1, 0.6f),
             .mLookTo = kLamp + At(0.4f, -1, 0.4f),
             .mAngle = 32});
    AddShot(scene,
            {.mName = "Lorries",
             .mStart = kLorries,
             .mEnd = kEndOfOpening,
             .mFrom = FindPlaceByRoad(53, 5.5f) + At(0, 0, 1.4f),
             .mTo = FindPlaceByRoad(50, 4.6f) + At(0, 0, 1.7f),
             .mLookFrom = FindConvoyPlace(ConvoyBay::Start, 0) + At(0, 0, 1.8f),
             .mLookTo = FindConvoyPlace(ConvoyBay::Start, 0) + At(0, -3, 1.7f),
             .mAngle = 34});
    scene.AddEvent<PlayDialogueEvent>(kGoesOut + 0.7f).mLine = HashName("Column.Memory");
    scene.AddEvent<PlayDialogueEvent>(9.1f).mLine = HashName("Column.Close");
    scene.mFinishLinks = std::move(atStart);
    WriteCutscene(file, scene);
    WriteEntityChunk(CutsceneController(kOpeningId, kOpening), 0, file);
}

/// Looks from the tower down to the headlights, then from there up to the lamp.
static void WriteClosing(Stream &file, EventLinkSet &&result)
{
    const Vector3 first = FindConvoyPlace(ConvoyBay::Fort, 0), last = FindConvoyPlace(ConvoyBay::Fort, 2);
    CutsceneObject scene(kClosing);
    scene.mDuration = kEndOfClosing;
    SwitchFarGlow(result, true); // from the hill, the lamp alone would be a dot
    scene.AddEvent<FireLinksEvent>(0).mLinks = std::move(result);
    AddShot(scene,
            {.mName = "Tower",
             .mStart = 0,
             .mEnd = kHill,
             .mFrom = kLamp + At(1.6f, -5.6f, 1.3f),
             .mTo = kLamp + At(1.2f, -5.9f, 0.9f),
             .mLookFrom = first + At(0, 0, 6),
             .mLookTo = first + At(0, 0, 1),
             .mAngle = 17}); // wider, the headlights would be dots in the mist
    AddShot(scene,
            {.mName = "Hill",
             .mStart = kHill,
             .mEnd = kEndOfClosing,
             .mFrom = last + At(-5, -12, 2.4f),
             .mTo = last + At(-4.4f, -10, 4.2f),
             .mLookFrom = first + At(0, 0, 2),
             .mLookTo = LerpVector3(first, kLamp, 0.6f),
             .mAngle = 34});
    scene.AddEvent<PlayDialogueEvent>(kHill + 0.8f).mLine = HashName("Column.Home");
    scene.AddEvent<FadeScreenEvent>(kEndOfClosing - 1).mFadeFlags = 0; // the results page fades in from black
    WriteCutscene(file, scene);
    CutsceneController controller(kClosingId, kClosing);
    controller.mState = 0;
    WriteEntityChunk(controller, 0, file);
}

void WriteColumnScenes(Stream &file, EventLinkSet &&atStart, EventLinkSet &&result)
{
    WriteOpening(file, std::move(atStart));
    WriteClosing(file, std::move(result));
}

void AddColumnClosing(EventLinkSet &links)
{
    links.AddLink(MessageId::Activate, kClosingId);
}
}
