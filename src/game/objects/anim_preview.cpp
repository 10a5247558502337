#include "game/objects/anim_preview.h"

#include "animation/animation_clip.h"
#include "animation/clip_player.h"
#include "animation/weight_modifier.h"
#include "core/streams/record_fields.h"
#include "core/text/name_hash.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/entity_class.h"
#include "entity/core/logic_block.h"
#include "game/cameras/fly_camera.h"
#include "gui/draw2d/fonts.h"
#include "gui/draw2d/text_layout.h"
#include "render/core/passes.h"
#include "render/core/view.h"
#include "render/draw2d/batch2d.h"
#include "render/models/model_instance.h"
#include "render/models/model_streaming.h"

#include <iterator>

namespace Kovra
{
static constexpr u32 kTextPass = HashName("AnimPreview");

static constinit ClassInstanceTable<AnimPreviewClient> sPreviews{4};

AnimPreviewObject::AnimPreviewObject(EntityId id) : BaseEntity(kClass, id)
{
    RemoveFromSyncTable(*this);
    SetUpdateListExcluded(true);
}

void AnimPreviewObject::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Value(3u);
    BaseEntity::TransferFields(fields);
    if (version <= 2)
    {
        const u32 part = fields.Value(0u);
        fields.Edit(mContent.mParts).GrowAndAppend(part);
    }
    fields(mContent.mPosition, mContent.mRotation);
    if (version == 1)
    {
        DynamicArray<u32> hashes;
        fields.With(ReadWordArray, WriteWordArray, hashes);
        for (const NameHash hash : hashes)
        {
            if (const AnimationClip *clip = FindAnimationClip(hash))
            {
                fields.Edit(mContent.mClips).GrowAndAppend(DynamicString(clip->mName.GetText()));
            }
        }
    }
    if (version < 2 || fields.Value(1u) != 1)
    {
        return;
    }
    fields(mContent.mClips);
    if (version >= 3)
    {
        fields.With(ReadWordArray, WriteWordArray, mContent.mParts);
    }
}

AnimPreviewClient::AnimPreviewClient(EntityId id) : PlacedClientObject(AnimPreviewObject::kClass, id)
{
    sPreviews.AddClassInstance(*this);
    JoinClientUpdateList();
    InsertRenderPassAfter(kPassFrontEndHook, kTextPass, ShowNearestClip); // the first preview does it for all
}

AnimPreviewClient::~AnimPreviewClient()
{
    sPreviews.RemoveClassInstance(*this);
    if (sPreviews.GetCount() == 0)
    {
        RemoveRenderPass(kTextPass);
    }
    delete mModel;
}

void AnimPreviewClient::Read(Stream &stream)
{
    AnimPreviewObject entity(kReaderId);
    entity.Read(stream);
    mOwnState = entity.GetEffectiveState();
    mContent = std::move(entity.mContent);
    const Matrix3 orientation = MatrixFromQuaternion(mContent.mRotation);
    SetTransform(mContent.mPosition, orientation);
    if (mContent.mParts.IsEmpty() || !FindModelResource(mContent.mParts[0]))
    {
        return;
    }
    mModel = new (std::nothrow) ModelInstance(mContent.mParts[0]);
    for (u32 slot = 1; mModel && slot < ModelInstance::kParts && slot < mContent.mParts.GetCount(); ++slot)
    {
        mModel->SetModelPart(mContent.mParts[slot], slot);
    }
    if (mModel)
    {
        mModel->SetModelTransform(mContent.mPosition, orientation);
        PlayClip();
    }
}

void AnimPreviewClient::PlayClip()
{
    constexpr u32 kPriority = 100;
    constexpr f32 kFade = 0.1f; // seconds
    if (!mModel || !GetClip())
    {
        return;
    }
    AnimationTree &tree = mModel->GetAnimationTree();
    if (mPlayer)
    {
        RemoveAnimationNode(tree, mPlayer);
    }
    AnimationClipPlayer *player =
        AddAnimationPlayerAutoId(tree,
                                 AnimationNode::Active | AnimationNode::RemoveOnCommand | AnimationNode::Loop,
                                 kPriority,
                                 HashName(GetClip()),
                                 new (std::nothrow) EnvelopeWeightModifier(kFade, kFade));
    mPlayer = player ? player->mId : 0;
    if (player)
    {
        player->RequestPlay();
    }
}

void AnimPreviewClient::StepClip(i32 step)
{
    if (const u32 count = mContent.mClips.GetCount())
    {
        mClip = (mClip + count + u32(step)) % count;
        PlayClip();
    }
}

void AnimPreviewClient::Update()
{
    if (mModel && !mIsHeld)
    {
        mModel->GetModelPose();
    }
}

Vector3 AnimPreviewClient::GetCentre() const
{
    const ModelResource *resource = mModel ? mModel->GetPart(0) : nullptr;
    return mContent.mPosition +
           (resource ? RotateVector3ByQuaternion(mContent.mRotation, GetModelResourceBounds(*resource).GetCentre())
                     : Vector3());
}

void AnimPreviewClient::RequestTextures()
{
    if (mModel)
    {
        NoteNearModel(*mModel);
    }
}

void AnimPreviewClient::GetBounds(Bounds &outBounds) const
{
    if (mModel)
    {
        mModel->GetModelBounds(outBounds);
    }
}

/// Finds the nearest active preview within the radius in metres. Returns null if there is none.
static AnimPreviewClient *FindNearest(const Vector3 &position, f32 radius)
{
    AnimPreviewClient *nearest = nullptr;
    for (AnimPreviewClient *preview : sPreviews)
    {
        const f32 distance = Length3(preview->GetCentre() - position);
        if (preview->IsActive() && distance < radius)
        {
            nearest = preview;
            radius = distance;
        }
    }
    return nearest;
}

void AnimPreviewClient::UpdatePose()
{
    if (mModel && IsActive())
    {
        mModel->UpdateModelInstance();
    }
}

void AnimPreviewClient::ShowNearestClip()
{
    constexpr f32 kLift = 0.25f; // metres above the model
    const RenderView &view = GetCurrentView();
    const AnimPreviewClient *preview = FindNearest(view.mPosition, 1e30f);
    const ModelResource *resource = preview && preview->IsDrawn() ? preview->mModel->GetPart(0) : nullptr;
    if (!resource)
    {
        return;
    }
    const Vector3 top = {0, GetModelResourceBounds(*resource).y.mMin - kLift, 0};
    const Vector3 place = preview->mContent.mPosition + RotateVector3ByQuaternion(preview->mContent.mRotation, top);
    if (!view.CanSee(place))
    {
        return;
    }
    const Vector3 way = ToLocal(view.mOrientation, place - view.mPosition);
    const AnimationClipPlayer *player = FindAnimationNode(preview->mModel->GetAnimationTree(), preview->mPlayer);
    const char *clip = preview->GetClip();
    char16_t text[256];
    FormatWideString(text, std::size(text), u"Anim: %s", clip ? clip : "*UNKNOWN*");
    ResetFont();
    TextRequest line{.mText = text,
                     .mX = (1 + way.x / way.z * view.mHorizontal.mScale) / 2,
                     .mY = (1 + way.y / way.z * view.mVertical.mScale) / 2,
                     .mFlags = kTextInFractions | kTextCentre};
    DrawText2D(line);
    FormatWideString(text, std::size(text), u"Timer: %.3f", player ? player->GetTime() : 0);
    line.mY += 1.1f * GetLineHeight() / GetPictureSize().mHeight;
    DrawText2D(line);
}

static bool ControlPreview(const Vector3 &position, f32 radius, PreviewControl control)
{
    AnimPreviewClient *preview = FindNearest(position, radius);
    if (!preview)
    {
        return false;
    }
    switch (control)
    {
    case PreviewControl::NextAnimation:
    case PreviewControl::PreviousAnimation:
        preview->StepClip(control == PreviewControl::NextAnimation ? 1 : -1);
        break;
    case PreviewControl::Toggle:
        preview->mIsHeld = !preview->mIsHeld;
        break;
    case PreviewControl::None:
        break;
    }
    return true;
}

void StartAnimPreviews()
{
    gControlPreviewObject = ControlPreview;
}

extern const EntityClass KovraEntityClass_AnimPreviewObject = {
    .mId = AnimPreviewObject::kClass,
    .mName = "KovraEntityClass_AnimPreviewObject",
    .mCreate = CreateEntity<AnimPreviewObject>,
    .mCreateWithData = CreateClientWithData<AnimPreviewClient>,
};
}
