/*
 * Looks up the process's real user id in the system's user database, independent of environment
 * variables.
 */
#include "platform/system/login_name.h"

#include <cstdio>
#include <pwd.h>
#include <unistd.h>

namespace Kovra
{
void GetLoginName(char *name, u32 size)
{
    const passwd *user = getpwuid(getuid());
    std::snprintf(name, size, "%s", user && user->pw_name ? user->pw_name : "");
}
}
