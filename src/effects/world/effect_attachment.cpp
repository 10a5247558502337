/*
 * Ties an effect handle to a model attachment, so that the effect follows a locator or bone and
 * stops with its attachment. The attach functions find the place first, spawn the effect there,
 * wrap its handle and hand the attachment to the model. From then on Tick copies the attachment's
 * transform to the effect.
 */
#include "effects/world/effect_attachment.h"

#include "effects/effects.h"

#include <new>

namespace Kovra
{
EffectAttachment::~EffectAttachment()
{
    // Detach may already have stopped this effect, so StopEffect has to bear a second call with
    // the same handle.
    StopEffect(mEffect, mEnd == End::AtOnce);
}

bool EffectAttachment::IsFinished() const
{
    return GetEffectState(mEffect) == EffectState::Finished;
}

void EffectAttachment::SetHidden(bool isHidden)
{
    SetEffectHidden(mEffect, isHidden);
}

void EffectAttachment::Detach()
{
    StopEffect(mEffect, mEnd == End::AtOnce);
    // Makes the next tick with a place count as a beginning again. It must precede the base call,
    // after which this object may be gone.
    mHasBegun = false;
    ModelAttachment::Detach(); // may delete it
}

/// Runs before the jobs that update the frame's particles start. Moving the effect later would have to wait for them.
void EffectAttachment::Tick(f32, bool force)
{
    ModelPlace place;
    // Without a transform the effect does not count as begun, so a restart waits for the first
    // tick that has one.
    if (!BeginTick(force) || !GetAttachmentTransform(place))
    {
        return;
    }
    if (!mHasBegun && mRestartsWhenAttached)
    {
        RestartEffect(mEffect);
    }
    mHasBegun = true;
    SetEffectTransform(mEffect, place.mPosition, place.mOrientation);
}

/// Spawns it where it will hang. Null when there is nothing to hang there.
static EffectAttachment *MakeAttachment(ModelInstance &model, NameHash effect, const ModelPlace &place,
                                        EffectHandle *outEffect)
{
    const EffectHandle handle =
        SpawnEffect(place.mPosition, place.mOrientation, effect, kEffectInAllViews, model.mOwner);
    if (outEffect)
    {
        *outEffect = handle;
    }
    auto *attachment = handle == kNoEffect ? nullptr : new (std::nothrow) EffectAttachment(handle);
    if (!attachment)
    {
        // Reached when the spawn or the allocation fails. In the second case nobody would own the
        // running effect, so it ends at once.
        StopEffect(handle, true);
    }
    return attachment;
}

bool AttachEffect(ModelInstance &model, NameHash effect, NameHash locator, EffectHandle *outEffect)
{
    ModelPlace place;
    // Without a usable locator the effect goes to the centre of the bounding sphere, facing the
    // model's way, on bone 0.
    if (locator == 0 || !model.FindModelLocator(locator, place, true))
    {
        const ModelBounds &sphere = model.GetModelBoundingSphere();
        return AttachEffectAtBone(model, effect, 0, sphere.mCentre, model.GetOrientation().GetForward(), outEffect);
    }
    EffectAttachment *attachment = MakeAttachment(model, effect, place, outEffect);
    return attachment && attachment->AttachToLocator(model, locator, true);
}

bool AttachEffectAtBone(ModelInstance &model, NameHash effect, i32 bone, const Vector3 &place, const Vector3 &direction,
                        EffectHandle *outEffect)
{
    const Matrix3 orientation = MatrixFromDirection(direction);
    // The place goes from the world to the model and then to the bone, whose offset keeps the
    // effect at the same spot as the bone moves.
    const BoneTransform inModel = ToParentFrame(model.GetPlace(), {place, QuaternionFromMatrix3(orientation)});
    BoneTransform offset;
    // The bone is looked up first, so a bone without a transform spawns no effect and leaves
    // outEffect unwritten.
    EffectAttachment *attachment = model.GetBoneTransform(inModel, bone, offset)
                                       ? MakeAttachment(model, effect, {place, orientation}, outEffect)
                                       : nullptr;
    if (attachment && !attachment->AttachToBone(model, offset, bone, true))
    {
        // The model has not taken it over, and its destructor stops the effect.
        delete attachment;
        return false;
    }
    return attachment != nullptr;
}
}
