#include "game/objects/game_physical_object.h"

namespace Kovra
{
void GamePhysicalObject::TakeDamage(const DamageEvent &, bool, bool) {}
void GamePhysicalObject::SendDamageToClients(const DamageRecord &, bool) {}
void GamePhysicalObject::ApplyDamageToHealth(f32) {}
void GamePhysicalObject::DecideHit(const DamageEvent &, HitDecision &) {}
void GamePhysicalObject::ApplyDamageOverTime() {}
void GamePhysicalObject::ApplyBlastImpulse(const Vector3 &origin, const Vector3 &offset, const BlastDefinition &blast)
{
    PhysicalObject::ApplyBlastImpulse(origin, offset, blast);
}
bool GamePhysicalObject::HandleDamageMessage(const EntityMessage &)
{
    return false;
}
}
