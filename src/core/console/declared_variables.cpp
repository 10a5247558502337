#include "core/console/declared_variables.h"

namespace Kovra
{
bool TakeOverDeclaredVariable(const char16_t *)
{
    return false;
}
}
