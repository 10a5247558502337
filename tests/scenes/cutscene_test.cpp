// Scenes that the tests make themselves: written, read back, and played in the running game with everything that they
// can contain.

#include "audio/engine/sound_voice.h"
#include "audio/mixer/mixer_states.h"
#include "core/streams/memory_stream.h"
#include "core/time/frame_timer.h"
#include "entity/classes/effects/pfx_effect.h"
#include "entity/core/base_entity.h"
#include "entity/core/entity_lists.h"
#include "entity/messages/message_router.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/reference_points.h"
#include "play/screen_fade.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "scenes/camera_events.h"
#include "scenes/character_events.h"
#include "scenes/cutscene_character.h"
#include "scenes/cutscene_chunks.h"
#include "scenes/cutscene_controller.h"
#include "scenes/screen_events.h"
#include "scenes/track_items.h"
#include "tests/program/player.h"

#include <cstdio>

namespace Kovra
{
static void AddPlace(CutsceneSceneObject &object, const Vector3 &place)
{
    CutsceneTrack *track = object.mTracks.Add();
    track->mKeys.GrowAndAppend({.mPosition = place, .mTime = 0});
    PrepareTrack(*track);
}

/// Writes the scene to a file's chunks and loads it.
static CutsceneObject *Load(GameDriver &game, const CutsceneObject &scene)
{
    ChunkFileWriter file;
    WriteCutscene(file, scene);
    const Span<const u8> bytes = file.Finish();
    MemoryStream stream(bytes.mData, bytes.mCount);
    EXPECT_TRUE(ReadChunks(stream, "test"));
    const NameHash name = HashName(scene.mName.GetText());
    EXPECT_TRUE(game.WaitUntil([name] { return FindCutscene(name) != nullptr; }));
    return FindCutscene(name);
}

static const Vector3 kPlace = {12, -0.1f, -41};

static void AddCamera(CutsceneObject &scene, const char *name)
{
    AddPlace(scene.AddObject<CutsceneCamera>(name), kPlace + Vector3{0, -1.5f, -4});
}

static CutsceneCharacter &AddPerson(CutsceneObject &scene, const char *name)
{
    auto &person = scene.AddObject<CutsceneCharacter>(name);
    person.mModels[0] = scene.mModels.Add("soldier");
    person.mClip = scene.mClips.Add("soldier_idle");
    person.mFaceRig = HashName("soldier");
    AddPlace(person, kPlace);
    return person;
}

template <class Item>
static Item *FindItem(CutsceneCharacter &person)
{
    for (CutsceneTrackItem *item : person.mItems)
    {
        if (item->GetType() == Item(person).GetType())
        {
            return static_cast<Item *>(item);
        }
    }
    return nullptr;
}

TEST(Cutscene, CarriesItemsOfEachKind)
{
    GameDriver game(kQuick);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    EntityId fire = kNoEntity; // any effect of the level
    for (const BaseEntity *entity : WalkEntities())
    {
        fire = entity->IsKindOf(PfxEffect::kClass) && entity->IsActive() ? entity->GetId() : fire;
    }
    ASSERT_NE(fire, kNoEntity);
    Vector3 firePlace;
    FindClientObject(fire)->GetPosition(firePlace);

    CutsceneObject made("Items");
    AddCamera(made, "Camera");
    AddPlace(made.AddObject<CutsceneSceneObject>("Follower"), {});
    CutsceneCharacter &person = AddPerson(made, "Person");
    person.AddItem<ModelItem>("RightHand").mModels[0] = made.mModels.Add("rifle");
    person.AddItem<FollowerItem>("LeftHand").mFollowerName.AssignText("follower");
    person.AddItem<CutsceneEntityItem>("LeftFoot").mEntity = fire;
    person.AddItem<GlowItem>("LeftHand").mTexture = 1;
    person.AddItem<EffectItem>("RightFoot").mEffectName = HashName(Names::kStoneImpactEffect);
    person.AddItem<CarriedSoundItem>("RightHand").mEvent = HashName(Names::kWhistleSound);
    person.AddItem<ObjectItem>("LeftHand").mTemplate = HashName("Lantern");
    CutsceneObject *scene = Load(game, made);
    ASSERT_TRUE(scene);
    ASSERT_EQ(scene->mObjects.GetCount(), 3u);
    CutsceneCharacter &actor = *scene->FindObject("PERSON")->AsCharacter();
    ASSERT_EQ(actor.mItems.GetCount(), 7u);

    scene->Start(true);
    const auto step = [&]
    {
        game.Frame();
        scene->Update(CutsceneObject::kFrameTime);
    };
    step();
    step();
    ModelPlace muzzle, hand, foot;
    EXPECT_TRUE(actor.GetModel()->FindModelLocator(HashName("muz"), muzzle, true)) << "of the rifle in his hand";
    ASSERT_TRUE(actor.GetModel()->FindModelLocator(HashName("LeftHand"), hand, true));
    ASSERT_TRUE(actor.GetModel()->FindModelLocator(HashName("LeftFoot"), foot, true));
    EXPECT_LT(Length3(scene->FindObject("Follower")->GetPosition() - hand.mPosition), 0.02f);
    Vector3 now;
    FindClientObject(fire)->GetPosition(now);
    EXPECT_LT(Length3(now - foot.mPosition), 0.02f);
    EXPECT_TRUE(IsCutscenePlaying());
    scene->Stop();
    EXPECT_FALSE(IsCutscenePlaying());
    EXPECT_FALSE(actor.GetModel());
    EXPECT_FALSE(scene->FindObject("Follower")->IsCarried());
    game.Wait(0.5f);
    EXPECT_EQ(game.TakeOutput(), "");
}

TEST(Cutscene, WaitsInARepeatedSectionUntilItsTrackIsOff)
{
    GameDriver game(kQuick);
    CutsceneObject made("Waits");
    made.mDuration = 20;
    auto &repeat = made.AddEvent<RepeatSectionEvent>(2);
    repeat.mLength = 1;
    repeat.mTrack = 1;
    auto &after = made.AddEvent<SetConsoleVariableEvent>(2.5f);
    after.mVariable.SetBindingName("Render.Enable.Fog");
    after.mValue.AssignText("0");
    CutsceneObject *scene = Load(game, made);
    ASSERT_TRUE(scene);
    scene->Start(false);
    const auto isFogOnAt = [&](f32 time)
    {
        while (scene->GetTime() < time)
        {
            scene->Update(1.0f / 60);
        }
        return IsRenderFeatureOn(RenderFeature::Fog);
    };
    EXPECT_TRUE(isFogOnAt(4.9f));
    scene->mTrackMask = 0;
    EXPECT_TRUE(isFogOnAt(5.4f));
    EXPECT_FALSE(isFogOnAt(5.6f));

    scene->mTrackMask = ~0u;
    scene->Start(false);
    EXPECT_TRUE(isFogOnAt(4));
    scene->Seek(made.mDuration); // as if skipped
    EXPECT_FALSE(IsRenderFeatureOn(RenderFeature::Fog));
}

TEST(Cutscene, KeepsItsSlowMotionInAGameWithOthers)
{
    GameDriver game(kQuick);
    ASSERT_TRUE(game.ReachFrontEnd());
    game.Run("Core.HostMatch DM");
    ASSERT_TRUE(game.ReachPlay());
    CutsceneObject made("Slow");
    made.mDuration = 10;
    made.AddEvent<ChangeTimeScaleEvent>(0).mScale = 0.25f;
    const CutsceneObject *scene = Load(game, made);
    ASSERT_TRUE(scene);
    auto *controller = new CutsceneController(5000, "Slow");
    controller->mState = 0;
    controller->ReapplyState();
    controller->ReplicateState(kNoEntity, true);
    gAreCutscenesSkipped = false;
    game.Frame(); // a short one: the scene begins with its time
    SendEntityMessage(*controller, CreateEntityMessage(MessageId::Activate));
    game.Wait(4, GameDriver::kFrameTime);
    EXPECT_NEAR(scene->GetTime(), 1, 0.1f);
}

TEST(Cutscene, EachEventHappensAndGivesBackWhatItTook)
{
    GameDriver game(kQuick);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    CutsceneObject made("Events");
    made.mDuration = 8;
    AddCamera(made, "First");
    AddCamera(made, "Second");
    AddPerson(made, "Person");
    const char *who = "Person";
    made.AddEvent<PlayAnimationEvent>(1, who).mClip = made.mClips.Add("soldier_walk_0");
    auto &layer = made.AddEvent<PlayAnimationLayerEvent>(1, who);
    layer.mClip = made.mClips.Add("soldier_idle_look");
    layer.mClipFlags = AnimationEvent::FadesIn | AnimationEvent::FadesOut;
    layer.mSeconds = 2;
    made.AddEvent<ChangeTimeScaleEvent>(1).mScale = 0.5f;
    auto &fov = made.AddEvent<BlendCameraFovEvent>(1, "First");
    fov.mFieldOfView = 0.3f;
    fov.mSeconds = 0.5f;
    made.AddEvent<FireLinksEvent>(1).mLinks.AddLink(
        MessageId::SetConsoleVariable, kNoEntity, ConsoleValuePayload{0, {}, 1});
    auto &repeat = made.AddEvent<RepeatSectionEvent>(2.5f, "Nobody");
    repeat.mLength = 0.5f;
    for (const u32 kind : {6u, 7u, 11u})
    {
        CutsceneEvent *event = CreateCutsceneEvent(kind, made);
        event->mTime = 1;
        event->mTargetName.AssignText(who);
        static_cast<AttachmentEvent *>(event)->mSet = HashName("no such set");
        made.mEvents.GrowAndAppend(event);
    }
    made.AddEvent<SetAttachmentsEvent>(1, who).mChanges.GrowAndAppend({1, SetAttachmentsEvent::Restart});
    made.AddEvent<FadeScreenEvent>(1).mFadeFlags = FadeScreenEvent::EndsWithScene;
    made.AddEvent<PlainEvent>(1);
    auto &state = made.AddEvent<SetModelStateEvent>(1, who);
    state.mTrackNumber = 3;
    state.mParts = SetModelStateEvent::Track;
    made.AddEvent<ShowSubtitleEvent>(1).mText = HashName("GetIn");
    made.AddEvent<MarkerEvent>(1).mName.AssignText("here");
    made.AddEvent<CutToCameraEvent>(1.5f, "Second");
    made.AddEvent<SetCameraTargetEvent>(1, "Second").mLookedAt.AssignText(who);
    made.AddEvent<HideCharacterEvent>(1, who);
    made.AddEvent<ShowCharacterEvent>(1.2f, who);
    made.AddEvent<BlendCameraSettingsEvent>(1, "Second").mShake.mIsOn = true;
    made.AddEvent<CurveModelParameterEvent>(1, who).mSeconds = 1;
    made.AddEvent<SetCameraLookLimitsEvent>(1, "Second").mLimits = {1, 1};
    auto &page = made.AddEvent<ShowMenuPageEvent>(1);
    page.mPage = CreateMenuPage("Caption", {{}, {1280, 720}})->GetId();
    page.mSeconds = 1;
    auto &variable = made.AddEvent<SetConsoleVariableEvent>(1);
    variable.mVariable.SetBindingName("Render.Enable.Fog");
    variable.mValue.AssignText("0");
    auto &bloom = made.AddEvent<OverrideBloomSettingsEvent>(1);
    bloom.mSeconds = 20;
    bloom.mTuning.mBloomIntensity = 7;
    bloom.mTuning.mKeyValue = 0.5f;
    made.AddEvent<PlayFacialAnimationEvent>(1, who).mClip = kSpeechFaceClip;
    made.AddEvent<SetMixerStateEvent>(1).mState = kBulletCamMixerState;
    made.AddEvent<PlayDialogueEvent>(1).mLine = HashName("Headlights");
    made.AddEvent<SetMaterialRemapEvent>(1);
    made.AddEvent<SetModelPartsEvent>(1, who).mHidden.GrowAndAppend(0);
    auto &all = made.AddEvent<BlendCameraFovEvent>(5); // of all cameras
    all.mFieldOfView = 0.5f;
    all.mSeconds = 1;
    auto &focus = made.AddEvent<BlendScreenEffectEvent>(1);
    focus.mSeconds = 20;
    made.AddEvent<SetActorControlEvent>(1, who);
    auto &xray = made.AddEvent<MoveHeldItemEvent>(1, who);
    xray.mFrom = HashName("RightHand");
    xray.mTo = HashName("LeftHand");
    made.AddEvent<TakeHeldItemEvent>(1, who).mOwnerName.AssignText(who);
    made.AddEvent<ReturnHeldItemEvent>(1, who);
    const u32 count = made.mEvents.GetCount();

    CutsceneObject *scene = Load(game, made);
    ASSERT_TRUE(scene);
    ASSERT_EQ(scene->mEvents.GetCount(), count) << "some can't be read back";
    EXPECT_EQ(count, 36u) << "all kinds, one of them twice";
    CutsceneCharacter &actor = *scene->FindObject(who)->AsCharacter();
    const ViewTuningBlock tuningBefore = GetCurrentView().mTuning;
    scene->Start(false);
    const auto play = [&](f32 until)
    {
        while (scene->GetTime() < until && scene->IsPlaying() && game.Frame())
        {
            scene->Update(1.0f / 60);
        }
    };
    play(1.1f);
    EXPECT_TRUE(IsMenuPageListedOpen(HashName("Caption")));
    EXPECT_FALSE(GetFocusedPage()) << "it takes no keys";
    EXPECT_EQ(gFrameTimer.mTimeScale, 0.5f);
    EXPECT_TRUE(IsScreenFadeActive());
    EXPECT_TRUE(IsMixerStateActive(kBulletCamMixerState));
    EXPECT_EQ(actor.GetModel()->mClock.mTrack, 3u);
    EXPECT_FALSE(actor.GetModel()->IsGroupShown(0));
    EXPECT_FALSE(IsRenderFeatureOn(RenderFeature::Fog));
    EXPECT_EQ(GetCurrentView().mTuning.mBloomIntensity, 7);
    game.Frame();
    EXPECT_EQ(GetCurrentView().mTuning.mKeyValue, 0.5f) << "also when the picture has been drawn";
    play(1.9f);
    EXPECT_NEAR(actor.GetModel()->GetUserWord(), 0.9f, 0.05f);
    EXPECT_EQ(scene->GetCurrentCamera(), scene->FindObject("Second"));
    EXPECT_NEAR(scene->FindObject("First")->AsCamera()->mFieldOfView, 0.3f, 1e-3f);
    ModelPlace eyes;
    ASSERT_TRUE(actor.GetModel()->FindModelLocator(BoneName::kEyes, eyes, true));
    const RenderView &view = GetCurrentView();
    EXPECT_GT(Dot3(view.mOrientation.GetForward(), Normalised(eyes.mPosition - view.mPosition)), 0.999f);
    play(2.2f);
    EXPECT_FALSE(IsMenuPageListedOpen(HashName("Caption")));
    actor.GetModel()->SetModelUserWord(0.25f, true); // its curve has ended
    play(5.1f);
    EXPECT_NEAR(scene->FindObject("Second")->AsCamera()->mFieldOfView, 0.68f, 0.01f) << "it begins where it was";
    play(7);
    EXPECT_EQ(actor.GetModel()->GetUserWord(), 0.25f);
    scene->Skip();
    EXPECT_FALSE(scene->IsPlaying());
    EXPECT_NEAR(scene->FindObject("First")->AsCamera()->mFieldOfView, 0.7f, 1e-3f) << "for when it plays again";
    game.Wait(0.2f);
    EXPECT_EQ(gFrameTimer.mTimeScale, 1);
    EXPECT_FALSE(IsScreenFadeActive());
    EXPECT_FALSE(IsMixerStateActive(kBulletCamMixerState));
    EXPECT_TRUE(IsRenderFeatureOn(RenderFeature::Fog));
    EXPECT_EQ(GetCurrentView().mTuning.mBloomIntensity, tuningBefore.mBloomIntensity);
    EXPECT_EQ(GetCurrentView().mTuning.mKeyValue, tuningBefore.mKeyValue);

    // The scene's clock waits for its sound, which jumps with it.
    CutsceneObject heard("Heard");
    heard.mDuration = 30;
    heard.mSoundtrack.AssignText("Music.Dawn");
    AddCamera(heard, "Camera");
    scene = Load(game, heard);
    ASSERT_TRUE(scene);
    u32 voices = GetVoiceCount(); // the level has others, which come and go
    scene->mIsUpdatedByRegistry = true;
    scene->Start(true);
    EXPECT_EQ(GetVoiceCount(), voices + 1);
    EXPECT_EQ(scene->GetTime(), 0);
    EXPECT_TRUE(game.WaitUntil([&] { return scene->GetTime() > 0.2f; }));
    voices = GetVoiceCount();
    scene->Seek(10);
    EXPECT_EQ(GetVoiceCount(), voices);
    EXPECT_TRUE(game.WaitUntil([&] { return scene->GetTime() > 10.2f; }));
    voices = GetVoiceCount();
    scene->Stop();
    EXPECT_EQ(GetVoiceCount(), voices - 1);

    // Players who skip a scene see the one that follows.
    constexpr EntityId kController = 5000;
    CutsceneObject first("A"), second("B");
    first.mDuration = second.mDuration = 5;
    first.mFinishLinks.AddLink(MessageId::Activate, kController);
    AddCamera(first, "Camera");
    AddCamera(second, "Camera");
    CutsceneObject *before = Load(game, first), *after = Load(game, second);
    ASSERT_TRUE(before && after);
    auto *controller = new CutsceneController(kController, "B");
    controller->mState = 0;
    controller->ReapplyState();
    controller->ReplicateState(kNoEntity, true);
    gAreCutscenesSkipped = false;
    before->Start(true);
    SkipCutscenesEverywhere();
    EXPECT_FALSE(before->IsPlaying());
    EXPECT_TRUE(after->IsPlaying());
    SkipCutscenesEverywhere();
    EXPECT_FALSE(IsCutscenePlaying());
    EXPECT_EQ(game.TakeOutput(), "");

    // Callers who ask for it are told how smoothly the scene has played.
    gAreCutscenesSkipped = false;
    const CutscenePayload request = {HashName("B"), 0, ~0u, 0};
    SendToClientObjects(*controller, CreateEntityMessage(MessageId::PlayCutsceneFromStart, request));
    game.Wait(0.5f, 1.0f / 60);
    game.Wait(0.1f, 0.1f);
    game.Frame();
    after->Stop();
    const std::string report = game.TakeOutput();
    f32 average = 0, least = 0;
    u32 most = 0, usual = 0;
    constexpr char kReport[] = "Cutscene 'B' finished. Average FPS: %f. Min FPS: %f. Max tris: %u. Avg tris: %u.";
    ASSERT_EQ(std::sscanf(report.c_str(), kReport, &average, &least, &most, &usual), 4) << report;
    EXPECT_NEAR(average, 58, 1.5f) << report;
    EXPECT_NEAR(least, 10, 0.1f) << report;
    EXPECT_GE(most, usual) << report;
    EXPECT_GT(usual, 0u) << report;
}
}
