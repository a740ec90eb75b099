#pragma once

#include "Railroad/KRRailroadTrackPosition.h"
#include "WheeledVehicles/KRVehicle.h"
#include "KRRailroadVehicle.generated.h"

class AKRRailroadVehicleRerailHologram;
class AKRTrain;
class FDebugDisplayInfo;
class UCanvas;
class UKRPowerConnectionComponent;
class UKRRailroadVehicleMovementComponent;
class UStaticMesh;

/** The vehicle's own ends. The front points towards the rear of the train while the vehicle's orientation is reversed. */
UENUM( BlueprintType )
enum class ERailroadVehicleCoupler : uint8
{
	RVC_FRONT,
	RVC_BACK,
};

/** Says that the vehicle still moves. */
UCLASS()
class TESSELLARIS_API UKRDDRailwayVehicleIsMoving : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRDDRailwayVehicleIsMoving();
};

/** Says that the vehicle is docked at a station. */
UCLASS()
class TESSELLARIS_API UKRDDRailwayVehicleIsDocked : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRDDRailwayVehicleIsDocked();
};

/** Says that the vehicle has derailed. */
UCLASS()
class TESSELLARIS_API UKRDDRailwayVehicleDerailed : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRDDRailwayVehicleDerailed();
};

/**
 * The base of the vehicles that stand on a track. The railroad subsystem moves their track positions, and their transforms follow.
 *
 * A derailed vehicle is a body of the physics instead. Vehicles reach clients with the replication actor of their train.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKRRailroadVehicle : public AKRVehicle
{
	GENERATED_BODY()

public:
	AKRRailroadVehicle();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void Destroyed() override;
	void Tick( float deltaTime ) override;
	void PostNetReceiveVelocity( const FVector& newVelocity ) override;
	void Serialize( FArchive& ar ) override;
	/** Writes or reads a reference to a vehicle. A damaged save or packet may name any other object, which is read as null. */
	static void SerializeReference( FArchive& ar, TObjectPtr<AKRRailroadVehicle>& vehicle );
	/** Writes what the vehicle is coupled to. */
	void DisplayDebug( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos ) override;

	// AKRVehicle
	void GainedSignificance_Implementation() override;
	void LostSignificance_Implementation() override;

	/** Returns the train that the vehicle belongs to. It is null only before the vehicle has begun play, and on clients that do not know it yet. */
	UFUNCTION( BlueprintPure, Category = "Railroad Vehicle" )
	AKRTrain* GetTrain() const { return mTrain; }
	/** Returns the length in centimetres. */
	UFUNCTION( BlueprintPure, Category = "Railroad Vehicle" )
	float GetLength() const { return mLength; }
	UFUNCTION( BlueprintPure, Category = "Railroad Vehicle" )
	FRailroadTrackPosition GetTrackPosition() const { return mTrackPosition; }
	/** Returns the track graph that the vehicle stands on, or -1. */
	UFUNCTION( BlueprintPure, Category = "Railroad Vehicle" )
	int32 GetTrackGraphID() const;
	/** Returns whether the vehicle faces against the direction of its train. */
	UFUNCTION( BlueprintPure, Category = "Railroad Vehicle" )
	bool IsOrientationReversed() const { return mIsOrientationReversed; }
	UFUNCTION( BlueprintPure, Category = "Railroad Vehicle" )
	AKRRailroadVehicle* GetCoupledVehicleAt( ERailroadVehicleCoupler coupler ) const
	{
		return coupler == ERailroadVehicleCoupler::RVC_FRONT ? mCoupledVehicleFront : mCoupledVehicleBack;
	}
	UFUNCTION( BlueprintPure, Category = "Railroad Vehicle" )
	bool IsCoupledAt( ERailroadVehicleCoupler coupler ) const { return GetCoupledVehicleAt( coupler ) != nullptr; }
	UFUNCTION( BlueprintPure, Category = "Railroad Vehicle" )
	virtual UKRRailroadVehicleMovementComponent* GetRailroadVehicleMovementComponent() const { return nullptr; }
	UFUNCTION( BlueprintPure, Category = "Railroad Vehicle" )
	bool IsDerailed() const { return mIsDerailed; }
	/** Returns whether the vehicle's train is docked at a station. */
	UFUNCTION( BlueprintPure, Category = "Railroad Vehicle" )
	bool IsDocked() const;

	/** Returns the coupler that points towards the last vehicle of the train, and the one that points towards the first. */
	ERailroadVehicleCoupler GetRearCoupler() const { return mIsOrientationReversed ? ERailroadVehicleCoupler::RVC_FRONT : ERailroadVehicleCoupler::RVC_BACK; }
	ERailroadVehicleCoupler GetFrontCoupler() const { return mIsOrientationReversed ? ERailroadVehicleCoupler::RVC_BACK : ERailroadVehicleCoupler::RVC_FRONT; }
	/** Return the neighbours in the order of the train, or null at its ends. */
	AKRRailroadVehicle* GetNextVehicle() const { return GetCoupledVehicleAt( GetRearCoupler() ); }
	AKRRailroadVehicle* GetPreviousVehicle() const { return GetCoupledVehicleAt( GetFrontCoupler() ); }
	/** Return the ends of the train that the vehicle is coupled to, which may be itself. */
	AKRRailroadVehicle& FindFirstCoupledVehicle();
	AKRRailroadVehicle& FindLastCoupledVehicle();

	/** Puts the vehicle's centre on a track position. Its tracks learn of it once the vehicle has begun play. */
	void SetTrackPosition( const FRailroadTrackPosition& position );
	/** Set only the vehicle's own link. To join or cut trains, use the railroad subsystem. */
	void CoupleVehicleAt( AKRRailroadVehicle* vehicle, ERailroadVehicleCoupler coupler );
	void DecoupleVehicleAt( ERailroadVehicleCoupler coupler );
	void SetTrain( AKRTrain* train ) { mTrain = train; }
	void SetOrientationReversed( bool isReversed ) { mIsOrientationReversed = isReversed; }

	/** On a client, hides a vehicle that has left the tracks which the client knows, and shows it again when it is back. */
	void SetIsBeyondKnownTracks( bool isBeyond );
	bool IsBeyondKnownTracks() const { return mIsBeyondKnownTracks; }

	/** Called in each frame, before the train moves. */
	virtual void UpdatePower() {}
	/** Returns the vehicle's connection to the third rail, or null if it needs none. */
	virtual UKRPowerConnectionComponent* GetSlidingShoe() const { return nullptr; }

	/** Shows a collision on all machines. The train's own vehicle gets the primary event, and the vehicle that it has hit gets the other one. */
	UFUNCTION( NetMulticast, Unreliable )
	void OnCollided( AKRRailroadVehicle* withVehicle, float impactVelocity, bool isPrimaryEvent, bool isDerailed );

	// --- Derailing, in KRRailroadVehicle_Derail.cpp ---

	/** Turns the vehicle into a body that lies where the physics throws it. Called on every machine. */
	virtual void OnDerail( const FVector& velocity );
	/** Puts the vehicle back on its track position. Called on every machine. */
	virtual void OnRerail();
	/** Shows where on the track the derailed vehicle will be put back. */
	void ShowDerailHologram();
	void HideDerailHologram();

	// --- Using and dismantling, in KRRailroadVehicle_Use.cpp. Using a derailed vehicle puts its train back on the track. ---

	void UpdateUseState_Implementation(
		AKRCharacterPlayer* byCharacter, const FVector& atLocation, UPrimitiveComponent* componentHit, FUseState& out_useState ) override;
	void OnUse_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override;
	void OnUseStop_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override;
	FText GetLookAtDecription_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) const override;

	bool CanDismantle_Implementation() const override;
	/** The vehicle also leaves its train at once, so that the rest of the train moves on, and is saved, without it. */
	void Dismantle_Implementation() override;
	void GetDismantleDisqualifiers_Implementation(
		TArray<TSubclassOf<UKRConstructDisqualifier>>& out_dismantleDisqualifiers, const TArray<AActor*>& allSelectedActors ) const override;

protected:
	// AKRVehicle
	void OnIsSimulatedChanged() override;

	void EnableDerailPhysics( const FVector& velocity );
	void DisableDerailPhysics();
	/** Called in each frame on a client. The wrecks there may push each other away after the server's have come to rest, which then tells nothing more. */
	void KeepWreckInPlace();
	/** Stops the wreck where it lies. */
	void FreezeDerailPhysics();

	UFUNCTION( BlueprintImplementableEvent, Category = "Railroad Vehicle" )
	void ReceiveOnCollided( AKRRailroadVehicle* withVehicle, float impactVelocity, bool isPrimaryEvent, bool isDerailed );
	UFUNCTION( BlueprintImplementableEvent, Category = "Railroad Vehicle" )
	void ReceiveOnDerail();
	UFUNCTION( BlueprintImplementableEvent, Category = "Railroad Vehicle" )
	void ReceiveOnRerail();
	/** Returns the mesh that marks the place of the derailed vehicle on the track. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Railroad Vehicle" )
	UStaticMesh* GetDerailHologramMesh() const;

private:
	friend class AKRRailroadSubsystem;

	UFUNCTION()
	void OnRep_IsOrientationReversed();
	UFUNCTION()
	void OnRep_IsDerailed();

	/** Returns whether the vehicle is faster than a centimetre per second. */
	bool IsMoving() const;

protected:
	UPROPERTY( Replicated, Transient )
	TObjectPtr<AKRTrain> mTrain;

	UPROPERTY( EditDefaultsOnly, Category = "Railroad Vehicle" )
	float mLength = 500.f;

	// Serialize writes the couplers.
	UPROPERTY( Replicated )
	TObjectPtr<AKRRailroadVehicle> mCoupledVehicleFront;

	UPROPERTY( Replicated )
	TObjectPtr<AKRRailroadVehicle> mCoupledVehicleBack;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_IsOrientationReversed )
	bool mIsOrientationReversed = false;

	UPROPERTY( SaveGame, Replicated )
	FRailroadTrackPosition mTrackPosition;

	/** The train saves its own flag, from which the vehicle takes this one. */
	UPROPERTY( ReplicatedUsing=OnRep_IsDerailed, Transient )
	bool mIsDerailed = false;

	/** Set when the wreck has been frozen, because it has gone too far from its track position. */
	bool mIsMaxDerailDistanceReached = false;

	TWeakObjectPtr<AKRRailroadVehicleRerailHologram> mDerailHologram;

	bool mIsBeyondKnownTracks = false;
};
