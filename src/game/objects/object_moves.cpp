#include "game/objects/object_moves.h"

#include "animation/template_player.h"
#include "game/objects/model_client_object.h"
#include "game/objects/physical_object.h"
#include "render/models/model_instance.h"

#include <algorithm>
#include <cmath>
#include <new>
#include <utility>

namespace Kovra
{
namespace
{
/// Plays a template, at the requested position or along the template's own root.
class ObjectTemplateMove final : public Move
{
public:
    explicit ObjectTemplateMove(MoveManager &manager) : Move(manager, MoveId::kAnimTemplate) {}
    ~ObjectTemplateMove() override { delete mPlayer; }

    const char *GetName() const override { return "Kovra_Move_AnimTemplateAnim"; }
    bool Begin(const MoveRequestView &view) override;

protected:
    void ReleaseRequests() override;
    void Tick(f32 time) override;
    bool GetPositionDelta(f32 time, Vector3 &outPosition) override;

private:
    TemplateLayerPlayer *mPlayer = nullptr;
    const AnimTemplate *mTemplate = nullptr;
    f32 mTime = 0; // seconds into the template
    bool mFollowsRoot = false;
};
}

bool ObjectTemplateMove::Begin(const MoveRequestView &view)
{
    constexpr f32 kShortest = 0.2f; // seconds
    const auto request = ReadMoveRequest<TemplateMoveRequest>(view);
    AnimationTree *tree = mManager.FindAnimationTree();
    mTemplate = view && tree ? FindAnimationTemplate(request.mTemplate) : nullptr;
    delete mPlayer;
    mPlayer = mTemplate ? new (std::nothrow) TemplateLayerPlayer(*tree) : nullptr;
    const Vector3 &place = request.mPosition;
    if (!mPlayer || !std::isfinite(request.mStartPhase + place.x + place.y + place.z) || !Move::Begin(view))
    {
        return false;
    }
    const f32 whole = GetTemplateDuration(*mTemplate, {});
    const f32 phase = std::clamp(request.mStartPhase, 0.0f, 1.0f);
    mTime = phase > 0 ? whole * phase : 0;
    mPlayer->Schedule(request.mTemplate, 0);
    const bool aligns = request.mAligns && !request.mUsesOwnModes;
    const f32 duration = std::max(whole - mTime, kShortest);
    mFollowsRoot = !request.mAligns;
    mPosition.Aim(aligns ? request.mPosition : mManager.mMotion.mPlace.mPosition, duration, PathKind::Straight);
    AttachMovePositionTarget();
    if (aligns)
    {
        mOrientation.Aim(NormalisedQuaternion(request.mOrientation), duration, PathKind::Straight);
        AttachMoveOrientationTarget();
    }
    return true;
}

/// Lets its clips fade out by themselves.
void ObjectTemplateMove::ReleaseRequests()
{
    Move::ReleaseRequests();
    if (mPlayer)
    {
        mPlayer->FadeOutAllLayers(-1);
        delete mPlayer;
        mPlayer = nullptr;
    }
}

void ObjectTemplateMove::Tick(f32 time)
{
    mTime += time;
    if (mPlayer)
    {
        mPlayer->Update({}, mTime, time);
    }
    Move::Tick(time);
}

bool ObjectTemplateMove::GetPositionDelta(f32 time, Vector3 &outPosition)
{
    const bool isOnTheWay = Move::GetPositionDelta(time, outPosition);
    BoneTransform root;
    if (mFollowsRoot && TemplateRootTransformAt(*mTemplate, mTime, {}, root))
    {
        const MotionPlace &begin = mManager.mMotion.mBegin;
        outPosition = begin.mPosition + RotateVector3ByQuaternion(begin.mOrientation, root.mPosition);
    }
    return isOnTheWay;
}

ObjectMoveManager::ObjectMoveManager(ModelClientObject &object) : MoveManager(object), mObject(object)
{
    new (std::nothrow) ObjectTemplateMove(*this);
}

AnimationTree *ObjectMoveManager::FindAnimationTree() const
{
    return mObject.GetModel() ? &mObject.GetModel()->GetAnimationTree() : nullptr;
}

void ObjectMoveManager::DriveObject()
{
    const bool isDriven = GetCurrentMove() && GetCurrentMove()->GetPositionMode() == PositionMode::Place;
    if (std::exchange(mWasDriven, isDriven) || isDriven) // once more after its end
    {
        const Matrix3 orientation = MatrixFromQuaternion(mMotion.mPlace.mOrientation);
        if (PhysicalObject *entity = FindPhysicalObject(mObject.GetId()))
        {
            entity->SetTransform(mMotion.mPlace.mPosition, orientation, false);
        }
        mObject.SetTransform(mMotion.mPlace.mPosition, orientation);
    }
    Update();
}
}
