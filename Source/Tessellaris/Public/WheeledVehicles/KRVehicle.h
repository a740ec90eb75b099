#pragma once

#include "WheeledVehicles/KRDriveablePawn.h"
#include "KRVehicle.generated.h"

class AKRHologram;
class UKRItemDescriptor;
class UKRRecipe;

/** The base of vehicles. */
UCLASS( Abstract )
class TESSELLARIS_API AKRVehicle : public AKRDriveablePawn
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	/** Returns the recipe that the vehicle was built with; null if it is unknown. */
	UFUNCTION( BlueprintPure, Category = "Vehicle" )
	TSubclassOf<UKRRecipe> GetBuiltWithRecipe() const { return mBuiltWithRecipe; }
	/** Clients receive the recipe only once, so set it before the spawn is finished. */
	void SetBuiltWithRecipe( TSubclassOf<UKRRecipe> recipe ) { mBuiltWithRecipe = recipe; }
	/** Returns the first product of that recipe, or null. */
	UFUNCTION( BlueprintPure, Category = "Vehicle" )
	TSubclassOf<UKRItemDescriptor> GetBuiltWithDescriptor() const;

	/** Returns whether the build gun may copy the vehicle, which it may once the players have unlocked its recipe. */
	virtual bool CanBeSampled() const;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Vehicle" )
	FText mDisplayName;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Vehicle" )
	FText mDescription;

	/** The hologram that previews the vehicle's placement. */
	UPROPERTY( EditDefaultsOnly, Category = "Vehicle" )
	TSubclassOf<AKRHologram> mHologramClass;

	/** The factor on the velocity that a jump pad gives the vehicle. */
	UPROPERTY( EditDefaultsOnly, Category = "Vehicle" )
	float mJumpPadForceMultiplier = 1.f;

private:
	// TODO(WheeledVehicles): the saved mHealthComponent and mCustomizationData stand before this field, and the other saved fields behind it.
	UPROPERTY( SaveGame, Replicated )
	TSubclassOf<UKRRecipe> mBuiltWithRecipe;
};
