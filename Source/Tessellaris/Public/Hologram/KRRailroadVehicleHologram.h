#pragma once

#include "Hologram/KRVehicleHologram.h"
#include "Railroad/KRRailroadTrackPosition.h"

#include "KRRailroadVehicleHologram.generated.h"

class AKRRailroadVehicle;

/**
 * The preview of a railroad vehicle.
 *
 * It stands on the track under the aim, across the player's view, and scrolling turns it around. Beside another vehicle it moves to the free end of
 * that, and the two are coupled when it is built.
 */
UCLASS()
class TESSELLARIS_API AKRRailroadVehicleHologram : public AKRVehicleHologram
{
	GENERATED_BODY()

public:
	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;

	// AKRHologram
	void SetHologramLocationAndRotation( const FHitResult& hitResult ) override;
	void ScrollRotate( int32 delta, int32 step ) override;
	/** Stands the vehicle where the message's track position lies now. */
	void PostConstructMessageDeserialization() override;

protected:
	// AKRHologram
	/** Needs free track under the whole vehicle. The clearance does not matter. */
	void CheckValidPlacement() override;
	/** Leaves out the cargo of a wagon. */
	USceneComponent* SetupComponent(
		USceneComponent* attachParent, UActorComponent* componentTemplate, const FName& componentName, const FName& attachSocketName ) override;

	// AKRVehicleHologram
	AKRVehicle* ConstructVehicle( FNetConstructionID constructionID ) const override;

private:
	/** Turns the track position to face along a horizontal direction, as far as the track allows, and moves the hologram there. */
	void StandFacing( const FVector& direction );
	/** Moves the hologram to its track position. Does nothing if that is invalid. */
	void StandOnTrack();

	/** Returns the railroad vehicles that touch the hologram, or would if it were longer at both ends. The nearest comes first. */
	TArray<AKRRailroadVehicle*> OverlapRailroadVehicles( double extraLength ) const;
	/** Returns the track position at the free coupler of a vehicle. If both are free, the hologram chooses the one on its side. Returns an invalid one if it cannot be coupled. */
	FRailroadTrackPosition FindPlaceBeside( const AKRRailroadVehicle& vehicle ) const;
	/** Returns whether the vehicle can be coupled on the side on which the hologram stands. */
	bool CanCoupleTo( const AKRRailroadVehicle& vehicle ) const;
	/** Refuses a vehicle that would touch another one, or reach beyond the end of the line. */
	void CheckRoomOnTrack();

	/** Whether the player has turned the vehicle around. */
	bool mIsTurned = false;

	UPROPERTY()
	float mLength = 0.f;

	UPROPERTY( Replicated, CustomSerialization )
	FRailroadTrackPosition mTrackPosition;

	/** The vehicle that the new one will be coupled to, or null. */
	UPROPERTY( CustomSerialization )
	TObjectPtr<AKRRailroadVehicle> mSnappedVehicle;
};
