#pragma once

#include "Character/KRUseableInterface.h"
#include "GameFramework/Actor.h"
#include "Save/KRSaveInterface.h"

#include "KRRailroadVehicleRerailHologram.generated.h"

class AKRRailroadVehicle;
class UStaticMesh;

/**
 * Marks the place on the track to which a derailed vehicle will be put back. Using the marker does what using the vehicle does.
 *
 * Each machine has markers of its own. One goes within a second when its vehicle is gone or back on the track. So does one from a save, whose vehicle
 * shows a new one.
 */
UCLASS()
class TESSELLARIS_API AKRRailroadVehicleRerailHologram : public AActor, public IKRUseableInterface, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	AKRRailroadVehicleRerailHologram();

	void Tick( float deltaSeconds ) override;

	// IKRSaveInterface
	void PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PostSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PreLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void GatherDependencies_Implementation( TArray<UObject*>& out_dependentObjects ) override {}
	bool NeedTransform_Implementation() override { return true; }
	bool ShouldSave_Implementation() const override { return true; }

	// IKRUseableInterface
	void UpdateUseState_Implementation(
		AKRCharacterPlayer* byCharacter, const FVector& atLocation, UPrimitiveComponent* componentHit, FUseState& out_useState ) override;
	void OnUse_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override;
	void OnUseStop_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override;
	bool IsUseable_Implementation() const override;
	void StartIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override;
	void StopIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override;
	FText GetLookAtDecription_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) const override;
	void RegisterInteractingPlayer_Implementation( AKRCharacterPlayer* player ) override {}
	void UnregisterInteractingPlayer_Implementation( AKRCharacterPlayer* player ) override {}

	/** Called once, after the spawn. The mesh may be null. */
	void Setup( AKRRailroadVehicle* vehicle, UStaticMesh* mesh );

private:
	TWeakObjectPtr<AKRRailroadVehicle> mVehicle;
};
