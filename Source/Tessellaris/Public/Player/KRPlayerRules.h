#pragma once

#include "CoreMinimal.h"
#include "UObject/Class.h"
#include "KRPlayerRules.generated.h"

/** How creatures treat a player. */
UENUM( BlueprintType )
enum class EPlayerHostilityMode : uint8
{
	PHM_Default,
	PHM_Passive,
	PHM_Retaliate,
};

/** What a player keeps when he dies. */
UENUM( BlueprintType )
enum class EPlayerKeepInventoryMode : uint8
{
	Keep_Nothing,
	Keep_Equipment,
	Keep_Everything,
};

/** The advanced game settings that hold for one player. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FPlayerRules
{
	GENERATED_BODY()

	/** Appends one line for the state of the rules and one for each rule. */
	void AppendDebugData( TArray<FString>& out_debugData ) const;

	/** Whether the rules were taken from the session's settings or from a save. They are not taken again. */
	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Rules" )
	bool HasInitialized = false;

	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Rules" )
	bool NoBuildCost = false;

	/** Whether the player may toggle free flight. */
	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Rules" )
	bool FlightMode = false;

	/** Whether the player takes no damage. */
	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Rules" )
	bool GodMode = false;
};
