/*
 * Registers the module with the engine's default game module class.
 */
#include "Modules/ModuleManager.h"

IMPLEMENT_GAME_MODULE( FDefaultGameModuleImpl, DedicatedServer );
