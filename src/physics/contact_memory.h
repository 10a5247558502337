#pragma once

#include "core/containers/dynamic_array.h"
#include "core/maths/vector.h"
#include "physics/body_id.h"

namespace Kovra
{
/// The impulses that a body's contacts needed in the last step. A contact at the same place will need about as much
/// again, so the solver starts from there. If it started from zero, its iterations wouldn't bring the weight of a stack
/// down to the ground in time: a tower of ten boxes sways ever more and falls within seconds.
class ContactMemory
{
public:
    /// other: kNoBody for the static world. arm: from the body's centre. impulse: on the body.
    void Remember(BodyId other, const Vector3 &arm, const Vector3 &impulse)
    {
        mContacts.GrowAndAppend({other, arm, impulse});
    }

    /// Returns zero for a new contact. Each impulse is returned only once.
    Vector3 Recall(BodyId other, const Vector3 &arm)
    {
        constexpr f32 kSamePlace = 0.02f;
        for (Contact &contact : mContacts)
        {
            if (contact.mOther == other && Dot3(contact.mArm - arm, contact.mArm - arm) < kSamePlace * kSamePlace &&
                !(contact.mImpulse == Vector3()))
            {
                return std::exchange(contact.mImpulse, {});
            }
        }
        return {};
    }

    void Forget() { mContacts.TruncateArray(0); }
    bool IsEmpty() const { return mContacts.IsEmpty(); }

private:
    struct Contact
    {
        BodyId mOther;
        Vector3 mArm;
        Vector3 mImpulse;
    };

    DynamicArray<Contact> mContacts;
};
}
