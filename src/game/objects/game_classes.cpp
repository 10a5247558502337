#include "entity/core/entity_class.h"

namespace Kovra
{
#define X(record) extern const EntityClass record;
#include "game/objects/built_classes.inc"
#undef X

void RegisterGameEntityClasses()
{
    static constexpr const EntityClass *kClasses[] = {
#define X(record) &record,
#include "game/objects/built_classes.inc"
#undef X
    };
    RegisterEntityClasses(kClasses);
}
}
