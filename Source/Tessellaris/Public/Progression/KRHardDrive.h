#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "KRHardDrive.generated.h"

class AKRPlayerController;
class UKRSchematic;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FHardDriveSchematicsGenerated, const TArray<TSubclassOf<UKRSchematic>>&, schematics );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FHardDriveSchematicClaimed, TSubclassOf<UKRSchematic>, schematic );

/**
 * The user interface's handle to one unclaimed hard drive. The research manager holds the state, and each machine creates its own handles on demand.
 * Without a research manager, every function does nothing or returns false.
 */
UCLASS( BlueprintType )
class TESSELLARIS_API UKRHardDrive : public UObject
{
	GENERATED_BODY()

public:
	int32 GetHardDriveID() const { return mHardDriveID; }

	/** Appends the schematics that this hard drive offers. */
	UFUNCTION( BlueprintPure, Category = "Hard Drive" )
	void GetSchematics( TArray<TSubclassOf<UKRSchematic>>& out_schematics ) const;
	/** Returns whether this hard drive has a reroll left. */
	UFUNCTION( BlueprintPure, Category = "Hard Drive" )
	bool HasReroll() const;
	/** Returns whether the world has an alternate that a reroll could offer. */
	UFUNCTION( BlueprintPure, Category = "Hard Drive" )
	bool CanReroll() const;

	UFUNCTION( BlueprintCallable, Category = "Hard Drive" )
	void Reroll( AKRPlayerController* controller );
	/** Picks one of the offers, which uses up the hard drive. */
	UFUNCTION( BlueprintCallable, Category = "Hard Drive" )
	void ClaimSchematic( AKRPlayerController* controller, TSubclassOf<UKRSchematic> schematic );

	/** Broadcast when a reroll has changed the offers. */
	UPROPERTY( BlueprintAssignable, Category = "Hard Drive" )
	FHardDriveSchematicsGenerated mOnSchematicsGenerated;

	UPROPERTY( BlueprintAssignable, Category = "Hard Drive" )
	FHardDriveSchematicClaimed mOnSchematicClaimed;

private:
	friend class AKRResearchManager;

	int32 mHardDriveID = INDEX_NONE;
};
