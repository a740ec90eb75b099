/*
 * Declares the log categories that the game's code passes to UE_LOG. In each declaration, the
 * second argument is the level shown until a config file or the console changes it, and the third
 * is the most detailed level that is compiled in at all. Each category also needs one
 * DEFINE_LOG_CATEGORY in a source file, or code that logs to it does not link.
 */
#pragma once

#include "Logging/LogMacros.h"

// One category for each area of the game. Everybody logs under the area that the message is about.
DECLARE_LOG_CATEGORY_EXTERN( LogGame, Log, VeryVerbose );
DECLARE_LOG_CATEGORY_EXTERN( LogFactory, Warning, VeryVerbose );
DECLARE_LOG_CATEGORY_EXTERN( LogBuilding, Warning, VeryVerbose );
// Display is one step less detailed than Log, so Log messages stay hidden by default.
DECLARE_LOG_CATEGORY_EXTERN( LogSave, Display, VeryVerbose );
DECLARE_LOG_CATEGORY_EXTERN( LogInventory, Log, VeryVerbose );
DECLARE_LOG_CATEGORY_EXTERN( LogNetConveyorBelt, Warning, VeryVerbose );
DECLARE_LOG_CATEGORY_EXTERN( LogConveyorChain, Log, VeryVerbose );
DECLARE_LOG_CATEGORY_EXTERN( LogPipes, Warning, VeryVerbose );
DECLARE_LOG_CATEGORY_EXTERN( LogPower, Warning, VeryVerbose );
DECLARE_LOG_CATEGORY_EXTERN( LogCircuit, Warning, VeryVerbose );
DECLARE_LOG_CATEGORY_EXTERN( LogSchematics, Log, VeryVerbose );
DECLARE_LOG_CATEGORY_EXTERN( LogHologram, Warning, VeryVerbose );
DECLARE_LOG_CATEGORY_EXTERN( LogBuildGun, Warning, VeryVerbose );
DECLARE_LOG_CATEGORY_EXTERN( LogEquipment, Warning, VeryVerbose );
DECLARE_LOG_CATEGORY_EXTERN( LogHoverPack, Log, VeryVerbose );
DECLARE_LOG_CATEGORY_EXTERN( LogHUD, Log, VeryVerbose );
DECLARE_LOG_CATEGORY_EXTERN( LogRailroad, Warning, VeryVerbose );
DECLARE_LOG_CATEGORY_EXTERN( LogBlackBox, Log, VeryVerbose );
DECLARE_LOG_CATEGORY_EXTERN( LogFactoryBlueprint, Warning, VeryVerbose );
DECLARE_LOG_CATEGORY_EXTERN( LogSigns, Log, VeryVerbose );
DECLARE_LOG_CATEGORY_EXTERN( LogAction, Log, VeryVerbose );
DECLARE_LOG_CATEGORY_EXTERN( LogCreature, Log, VeryVerbose );
DECLARE_LOG_CATEGORY_EXTERN( LogNetFoliageRemoval, Warning, VeryVerbose );
// The compiled limit is Verbose: VeryVerbose messages are left out of the program, and no console
// command brings them back.
DECLARE_LOG_CATEGORY_EXTERN( LogFoliageReplication, Verbose, Verbose );
DECLARE_LOG_CATEGORY_EXTERN( LogSeasonalEvents, Log, VeryVerbose );
DECLARE_LOG_CATEGORY_EXTERN( LogMapManager, Log, VeryVerbose );
DECLARE_LOG_CATEGORY_EXTERN( LogWidget, Warning, VeryVerbose );
// Warnings are hidden by default here.
DECLARE_LOG_CATEGORY_EXTERN( LogPoolSystem, Error, VeryVerbose );
DECLARE_LOG_CATEGORY_EXTERN( LogUserSetting, Log, VeryVerbose );
DECLARE_LOG_CATEGORY_EXTERN( LogLatentCommands, Log, VeryVerbose );
// Default and limit are equal, so the category filters nothing until somebody lowers its level.
DECLARE_LOG_CATEGORY_EXTERN( LogKRTestManager, VeryVerbose, VeryVerbose );
DECLARE_LOG_CATEGORY_EXTERN( LogUI, Log, VeryVerbose );
