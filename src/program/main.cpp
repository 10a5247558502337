/*
 * Hands the command line over unchanged and returns the program's result as the exit code.
 */
#include "program/application.h"

int main(int argumentCount, char **arguments)
{
    return Kovra::RunApplication(argumentCount, arguments);
}
