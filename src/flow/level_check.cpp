#include "flow/level_check.h"

#include "animation/animation_clip.h"
#include "animation/character/clip_names.h"
#include "audio/dialogue/dialogue_data.h"
#include "audio/engine/streamed_sources.h"
#include "audio/music/music_data.h"
#include "audio/space/ambient_zones.h"
#include "core/console/print.h"
#include "effects/data/effect_stores.h"
#include "entity/classes/effects/music_trigger.h"
#include "entity/classes/effects/pfx_effect.h"
#include "entity/classes/logic/dialogue_controller.h"
#include "entity/classes/logic/proxy_trigger.h"
#include "entity/classes/logic/template.h"
#include "entity/classes/objectives/objective.h"
#include "entity/classes/places/teleporter.h"
#include "entity/classes/volumes/effect_volume.h"
#include "entity/core/entity_lists.h"
#include "entity/core/machine_table.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/event_links.h"
#include "game/objects/containers/container_entity.h"
#include "game/objects/lift.h"
#include "game/spawners/spawn_controller.h"
#include "game/triggers/interaction_trigger.h"
#include "gui/core/page_registry.h"
#include "play/game_settings.h"
#include "play/level_state.h"
#include "play/selected_level.h"
#include "render/environment/weather.h"
#include "render/models/model_resource.h"
#include "resources/blueprints/blueprint_store.h"
#include "resources/data_names.h"
#include "resources/files/data_file.h"
#include "resources/text/text_tables.h"
#include "scenes/cutscene.h"
#include "scenes/cutscene_controller.h"
#include "scenes/cutscene_registry.h"
#include "scenes/screen_events.h"
#include "world/object_templates.h"

#include <algorithm>

namespace Kovra
{
namespace
{
/// Checks one entity and its references to others.
class EntityCheck
{
public:
    explicit EntityCheck(const BaseEntity &entity) : mEntity(entity) {}

    void CheckAll() const;

private:
    template <class... Values>
    void Report(bool isThere, const char *what, Values... values) const
    {
        if (!isThere)
        {
            char text[96];
            FormatString(text, sizeof(text), what, values...);
            ConsolePrint(u"Level: entity %d of class %d: there is no %s", mEntity.GetId(), mEntity.GetClassId(), text);
        }
    }
    void CheckEntity(EntityId id, const char *what) const
    {
        Report(id == kNoEntity || FindEntity(id), "%s %d", what, id);
    }
    void CheckEntities(Span<const EntityId> ids, const char *what) const
    {
        for (const EntityId id : ids)
        {
            CheckEntity(id, what);
        }
    }
    void CheckText(NameHash table, NameHash text) const
    {
        Report(text == 0 || GetTextRefText(text, table), "text %08X", text);
    }

    void CheckLinks() const;
    void CheckObject(const PhysicalObject &object) const;
    void CheckThing(const ContainerEntity &thing) const;
    void CheckPart(u32 id) const;
    void CheckSpawner(const SpawnController &spawner) const;
    void CheckScene(const CutsceneController &controller) const;
    void CheckZone(const EnvironmentEffectSet &zone) const;

    const BaseEntity &mEntity;
};
}

void EntityCheck::CheckLinks() const
{
    for (const EventLinkRef &ref : mEntity.GetEventLinks())
    {
        Report(ref.mLinkSet == kNoLinkSet || FindLinkSet(ref.mLinkSet),
               "set %d of event links: have they been written?",
               u32(ref.mLinkSet));
    }
}

void EntityCheck::CheckObject(const PhysicalObject &object) const
{
    for (u32 part = 0; part < 3; ++part)
    {
        const NameHash model = object.GetModelPart(part);
        Report(model == 0 || FindModelResource(model), "model %08X: does the level load its file?", model);
    }
    if (object.GetClassId() == Lift::kClass)
    {
        CheckEntity(static_cast<const Lift &>(object).GetSegment(), "path");
    }
}

void EntityCheck::CheckThing(const ContainerEntity &thing) const
{
    Report(thing.GetTemplateId() == 0 || thing.GetState(), "thing %08X", thing.GetTemplateId());
    const ObjectTemplate *whole = FindTypedRecordById(thing.GetTemplateId());
    if (whole && whole->mType == WorldObjectType::Compound)
    {
        for (const u32 member : static_cast<const CompoundTemplate *>(whole)->mMembers)
        {
            CheckPart(member);
        }
    }
}

void EntityCheck::CheckPart(u32 id) const
{
    const ObjectTemplate *part = ResolveAlias(FindTypedRecordById(id));
    Report(part, "part %08X", id);
    if (part && part->mType == WorldObjectType::Model)
    {
        const auto &model = *static_cast<const ModelTemplate *>(part);
        Report(FindModelResource(model.mModel), "model %08X: does the level load its file?", model.mModel);
        Report(model.mClip == 0 || FindAnimationClip(model.mClip), "clip %08X", model.mClip);
        Report(model.mBlueprintName == 0 || model.FindObjectBlueprint(), "blueprint %08X", model.mBlueprintName);
    }
}

void EntityCheck::CheckSpawner(const SpawnController &spawner) const
{
    for (const SpawnTemplate &who : spawner.mTemplates)
    {
        Report(!who.IsNamed() || FindBlueprint(who.mBlueprintCategory, who.mBlueprintName),
               "blueprint %08X of those who come",
               who.mBlueprintName);
    }
    for (const SpawnController::PointSlot &slot : spawner.mPoints)
    {
        CheckEntity(slot.mPoint, "spawn point");
    }
    CheckEntity(spawner.mSquad, "squad");
    CheckEntity(spawner.mGuidanceNode, "guidance node");
    CheckEntity(spawner.mLinkedActor, "character");
}

static void CheckLinkTargets(const EventLinkSet &set)
{
    for (const EventLink &link : set.mLinks)
    {
        if (link.mAddress > kNoEntity && !FindEntity(link.mAddress))
        {
            ConsolePrint(
                u"Level: message %d is for entity %d, which doesn't exist", u32(link.mMessage.mId), link.mAddress);
        }
    }
}

void EntityCheck::CheckScene(const CutsceneController &controller) const
{
    const char *name = controller.mScene.GetText();
    const CutsceneObject *scene = FindCutscene(HashName(name));
    Report(scene, "scene %s", name);
    if (!scene)
    {
        return;
    }
    for (u32 i = 0; i < scene->mModels.GetCount(); ++i)
    {
        const char *model = scene->mModels.Find(static_cast<i32>(i));
        Report(!model || FindModelResource(HashName(model)), "model %s in scene %s", model, name);
    }
    for (u32 i = 0; i < scene->mClips.GetCount(); ++i)
    {
        const char *clip = scene->mClips.Find(static_cast<i32>(i));
        Report(!clip || FindAnimationClip(HashName(clip)), "clip %s in scene %s", clip, name);
    }
    CheckLinkTargets(scene->mFinishLinks);
    for (const CutsceneEvent *event : scene->mEvents)
    {
        const char *target = event->mTargetName.GetText();
        Report(event->mTargetName.IsEmpty() || scene->FindObject(target), "%s in scene %s", target, name);
        switch (event->GetKind())
        {
        case FireLinksEvent::kEventKind:
            CheckLinkTargets(static_cast<const FireLinksEvent *>(event)->mLinks);
            break;
        case PlayDialogueEvent::kEventKind:
        {
            const NameHash line = static_cast<const PlayDialogueEvent *>(event)->mLine;
            Report(FindDialogueEvent(line), "line %08X in scene %s", line, name);
            break;
        }
        case ShowMenuPageEvent::kEventKind:
        {
            const u32 page = static_cast<const ShowMenuPageEvent *>(event)->mPage;
            Report(FindMenuPage(page), "page %08X in scene %s", page, name);
            break;
        }
        case ShowSubtitleEvent::kEventKind:
            CheckText(HashName(Names::kSpokenTexts), static_cast<const ShowSubtitleEvent *>(event)->mText);
            break;
        default:
            break;
        }
    }
}

void EntityCheck::CheckZone(const EnvironmentEffectSet &zone) const
{
    for (const EnvironmentParameterSet *set : zone.mSets)
    {
        if (set && set->GetKind() == EnvironmentParameterSet::Weather)
        {
            const NameHash weather = static_cast<const WeatherPresetSet *>(set)->mPreset;
            Report(weather == 0 || std::ranges::count(GetWeatherPresets(), weather, &WeatherPreset::mKey),
                   "weather preset %08X",
                   weather);
        }
        else if (set && set->GetKind() == EnvironmentParameterSet::EffectSwitch)
        {
            CheckEntity(static_cast<const EffectSwitchSet *>(set)->mEffect, "particle effect");
        }
    }
}

void EntityCheck::CheckAll() const
{
    CheckLinks();
    Report(mEntity.mBlueprintName == 0 || FindBlueprint(mEntity.mBlueprintCategory, mEntity.mBlueprintName),
           "blueprint %08X",
           mEntity.mBlueprintName);
    if (const PhysicalObject *object = FindPhysicalObject(mEntity.GetId()))
    {
        CheckObject(*object);
    }
    switch (mEntity.GetClassId())
    {
    case SpawnController::kClass:
        CheckSpawner(static_cast<const SpawnController &>(mEntity));
        break;
    case CutsceneController::kClass:
        CheckScene(static_cast<const CutsceneController &>(mEntity));
        break;
    case ContainerEntity::kClass:
        CheckThing(static_cast<const ContainerEntity &>(mEntity));
        break;
    case Objective::kClass:
    {
        const ObjectiveContent &content = static_cast<const Objective &>(mEntity).mContent;
        CheckText(content.mTextTable, content.mText);
        CheckEntities(content.mMarkers, "marker");
        break;
    }
    case InteractionTrigger::kClass:
    case SearchTrigger::kClass:
    {
        const InteractionSettings &settings = static_cast<const InteractionTrigger &>(mEntity).mSettings;
        CheckText(settings.mTextCategory, settings.mText);
        break;
    }
    case PfxEffect::kClass:
    {
        const NameHash effect = static_cast<const PfxEffect &>(mEntity).mPlace.mEffect;
        Report(effect == 0 || FindEffectTemplate(effect), "particle effect %08X", effect);
        break;
    }
    case EffectVolume::kClass:
        CheckZone(static_cast<const EffectVolume &>(mEntity).mZone);
        break;
    case DialogueController::kClass:
    {
        const NameHash event = static_cast<const DialogueController &>(mEntity).mEvent;
        Report(event == 0 || FindDialogueEvent(event), "dialogue %08X", event);
        break;
    }
    case Teleporter::kClass:
        CheckEntities(static_cast<const Teleporter &>(mEntity).mDestinations, "destination");
        break;
    case ProxyTrigger::kClass:
        CheckEntities(static_cast<const ProxyTrigger &>(mEntity).mTargets, "target");
        break;
    case Template::kClass:
        CheckEntities(static_cast<const Template &>(mEntity).mMembers, "member");
        break;
    case DynamicMusicTrigger::kClass:
    {
        const auto &trigger = static_cast<const DynamicMusicTrigger &>(mEntity);
        Report(trigger.mKind != DynamicMusicTrigger::Kind::Cue || FindMusicCue(trigger.mCue),
               "music cue %08X",
               trigger.mCue);
        break;
    }
    default:
        break;
    }
}

/// Checks all link sets, since entities refer to them in many ways.
static void CheckLinkTargets()
{
    for (u16 number = 0; const EventLinkSet *set = FindLinkSet(number); ++number)
    {
        CheckLinkTargets(*set);
    }
}

static void CheckWeather()
{
    for (const WeatherPreset &preset : GetWeatherPresets())
    {
        if (preset.mEffect != 0 && !FindEffectTemplate(preset.mEffect))
        {
            ConsolePrint(
                u"Level: weather preset %s: there is no particle effect %08X", preset.mName.GetText(), preset.mEffect);
        }
    }
}

static void CheckSoundZones()
{
    const AmbientZoneSet &zones = GetAmbientZones();
    StreamedSource sound;
    if (const NameHash sample = zones.mDefault.mSample; sample != 0 && !FindStreamedSource(sample, sound))
    {
        ConsolePrint(u"Level: outside the sound zones: there is no streamed sound %08X", sample);
    }
    for (const AmbientZone &zone : zones.mZones)
    {
        if (zone.mSample != 0 && !FindStreamedSource(zone.mSample, sound))
        {
            ConsolePrint(u"Level: sound zone %u: there is no streamed sound %08X", zone.mId, zone.mSample);
        }
    }
}

static bool IsBlueprint(NameHash name)
{
    for (const auto &category : GetBlueprintCategories())
    {
        if (category.mValue->Find(name))
        {
            return true;
        }
    }
    return false;
}

/// Checks how people move and die. Most of what their sets name are clips, the rest are other sets.
static void CheckClipSets()
{
    for (const NameHash category : {kWeaponClipsCategory, kClipSetCategory})
    {
        const BlueprintCategory *sets = FindBlueprintCategory(category);
        for (u32 i = 0; sets && i < sets->mBlueprints.GetCount(); ++i)
        {
            const Blueprint &set = sets->mBlueprints[i];
            for (const BlueprintEntry &entry : set.mEntries)
            {
                const NameHash name = entry.GetValue().mHash;
                if (entry.mKind == AttributeKind::Hash && !FindAnimationClip(name) && !IsBlueprint(name))
                {
                    ConsolePrint(u"Level: clip set %08X: there is no clip %08X", set.mName, name);
                }
            }
        }
    }
}

/// Returns true in a match on a mission's level: matches don't load the entities that most of its links are for.
static bool LeavesOutMission()
{
    char path[96];
    return IsAdversarialGame() && GetLevelFilePath(".ent", path, sizeof(path)) && FileExists(path);
}

void CheckLevelNames()
{
    if (gLevelProgress.mOrigin == LevelOrigin::Files && RunsEntities())
    {
        for (const BaseEntity *entity : WalkEntities())
        {
            EntityCheck(*entity).CheckAll();
        }
        if (!LeavesOutMission())
        {
            CheckLinkTargets();
        }
        CheckWeather();
        CheckSoundZones();
        CheckClipSets();
    }
}
}
