#pragma once

#include "Character/KRUseableInterface.h"
#include "GameFramework/Actor.h"
#include "Save/KRSaveInterface.h"
#include "KRTargetPoint.generated.h"

class AKRBuildableDockingStation;
class AKRDockingStationInfo;
class AKRDrivingTargetList;
class AKRWheeledVehicleInfo;

/** Which of the conflicting points a claim includes. */
enum class ETargetClaim : uint8
{
	/** Those whose segments come near any part of the segment that ends at the point. A vehicle needs them to drive that segment. */
	Wide,
	/** Those whose segments come near the point itself. A vehicle needs them to stand there. */
	Narrow,
};

/**
 * One point of a recorded path: how fast a vehicle drives towards it, and how long it stops there.
 *
 * A vehicle claims the point that it heads for, before it drives the segment that ends there. It claims the points with it whose segments come near, on
 * any path. So two vehicles never drive crossing segments at the same time. Vehicles are represented by their infos. Only the server knows the claims.
 */
UCLASS()
class TESSELLARIS_API AKRTargetPoint : public AActor, public IKRSaveInterface, public IKRUseableInterface
{
	GENERATED_BODY()

public:
	using FVehicleSet = TSet<TWeakObjectPtr<AKRWheeledVehicleInfo>>;
	using FTargetPointSet = TSet<TWeakObjectPtr<AKRTargetPoint>>;

	AKRTargetPoint();

	// AActor
	void PostInitProperties() override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void PostNetReceive() override;
	void OnRep_Owner() override;

	// IKRSaveInterface
	bool NeedTransform_Implementation() override { return true; }
	bool ShouldSave_Implementation() const override { return !IsTemporary(); }
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;

	// IKRUseableInterface
	void StartIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override { mIsLookedAt = true; }
	void StopIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override { mIsLookedAt = false; }
	FText GetLookAtDecription_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) const override { return FText::GetEmpty(); }

	// --- The chain ---

	AKRDrivingTargetList* GetOwningList() const { return mOwningList; }
	void SetOwningList( AKRDrivingTargetList* list );
	/** Returns null for the last point. AKRDrivingTargetList::GetNextTarget closes the loop. */
	UFUNCTION( BlueprintPure, Category = "Target Point" )
	AKRTargetPoint* GetNext() const { return mNext; }
	void SetNext( AKRTargetPoint* next );
	/** Returns whether the point belongs to no list, or to one that is not saved. */
	UFUNCTION( BlueprintPure, Category = "Target Point" )
	bool IsTemporary() const;
	/** Shows the point and lets it collide, or neither. */
	void SetVisibility( bool isVisible );

	// --- Speed and stops. The setters are for the server. ---

	/** Returns the speed in km/h at which vehicles drive towards the point. */
	UFUNCTION( BlueprintPure, Category = "Target Point" )
	int32 GetTargetSpeed() const { return mTargetSpeed; }
	void SetTargetSpeed( int32 speed );
	/** Returns whether vehicles stop at the point. */
	UFUNCTION( BlueprintPure, Category = "Target Point" )
	bool IsTargetSpeedStill() const { return mTargetSpeed < 2; }
	/** Returns the target speed in world units per second. */
	UFUNCTION( BlueprintPure, Category = "Target Point" )
	float GetForwardVelocity() const { return ( mTargetSpeed + 0.5f ) / 0.036f; }
	/** Returns the seconds for which a vehicle stops here; 0 if the point is no stop. */
	UFUNCTION( BlueprintPure, Category = "Target Point" )
	float GetWaitTime() const { return IsTargetSpeedStill() ? mWaitTime : 0.f; }
	void SetWaitTime( float seconds );
	/** Adds to the wait time. A negative amount stands for the default wait time. */
	UFUNCTION( BlueprintCallable, Category = "Target Point" )
	void IncreaseWaitTime( float amount = -1.f );
	/** Returns whether the path that is being recorded will close at this point. */
	UFUNCTION( BlueprintPure, Category = "Target Point" )
	bool IsLoopTarget() const { return mIsLoopTarget; }
	void SetIsLoopTarget( bool isLoopTarget );

	// --- The truck station ---

	/** Returns whether vehicles dock here at the host station. */
	UFUNCTION( BlueprintPure, Category = "Target Point" )
	bool IsDockingTarget() const { return mIsDockingTarget; }
	void SetIsDockingTarget( bool isDockingTarget );
	UFUNCTION( BlueprintPure, Category = "Target Point" )
	bool HasHostStation() const { return mHostStation.IsValid(); }
	/** Returns the info of the station in whose dock area the point lies, or null. */
	UFUNCTION( BlueprintPure, Category = "Target Point" )
	AKRDockingStationInfo* GetHostStation() const { return mHostStation.Get(); }
	/** A point that loses its station is no docking target any more. */
	void SetHostStation( AKRDockingStationInfo* station );
	/** Returns the host station itself, or null. Null on clients. */
	AKRBuildableDockingStation* FindDockingStation() const;
	/** Returns the station in whose dock area an actor is, or null. A point there has it as its host station. */
	static AKRBuildableDockingStation* FindStationAt( const AActor& actor );

	// --- The timetable, which the list computes with its path ---

	/** Returns the length of the segment that ends here. */
	UFUNCTION( BlueprintPure, Category = "Target Point" )
	float GetCachedTargetDistance() const { return mCachedTargetDistance; }
	/** Returns the seconds for which a vehicle drives that segment. */
	UFUNCTION( BlueprintPure, Category = "Target Point" )
	float GetCachedTargetTime() const { return mCachedTargetTime; }
	/** Returns the path time at which that segment begins, in seconds from the first point. */
	UFUNCTION( BlueprintPure, Category = "Target Point" )
	float GetCachedTimeToPrevious() const { return mCachedTimeToPrevious; }
	/** Returns the spline's input key at which that segment begins. It ends one higher. */
	float GetCachedPreviousKey() const { return mCachedPreviousKey; }
	/** Returns locations along that segment, of which the last is the point's own place on the path. Empty on clients. */
	const TArray<FVector>& GetPathSamples() const { return mPathSamples; }

	// --- Claims ---

	UFUNCTION( BlueprintPure, Category = "Target Point" )
	bool IsClaimed() const { return mClaimedBy.IsValid(); }
	AKRWheeledVehicleInfo* GetClaimedBy() const { return mClaimedBy.Get(); }
	/** Returns whether neither the point nor any of its conflicting points is locked. Otherwise adds the first vehicle that locks one. */
	bool CanClaim( const AKRWheeledVehicleInfo* info, FVehicleSet& out_lockers, ETargetClaim width ) const;
	/** Claims the point and its conflicting points if none of them is locked. Otherwise claims nothing, and adds the first vehicle that locks one. */
	bool TryClaim( AKRWheeledVehicleInfo* info, FVehicleSet& out_lockers, ETargetClaim width );
	/** Claims the point and its conflicting points, also from other vehicles. Only the chosen vehicle, and one that is docked, keep theirs. */
	void Claim( AKRWheeledVehicleInfo* info, ETargetClaim width );
	/** Claims the point for a vehicle that stands here, also from another one, and adds as much of the narrow claim as is free. */
	void ClaimPlace( AKRWheeledVehicleInfo* info );
	/** Ends the vehicle's claims on the point and on all its conflicting points. Null stands for every vehicle. */
	void Unclaim( const AKRWheeledVehicleInfo* info );
	void ForceUnclaim() { Unclaim( nullptr ); }
	/** Returns whether another vehicle has claimed the point or is docked here, and adds that vehicle. */
	bool IsLocked( const AKRWheeledVehicleInfo* info, FVehicleSet& out_lockers ) const;
	/** Returns whether another vehicle is docked here. */
	bool IsLockedByDocking( const AKRWheeledVehicleInfo* info ) const;
	const FTargetPointSet& GetConflictingTargets( ETargetClaim width ) const
	{
		return width == ETargetClaim::Wide ? mConflictingTargets : mConflictingTargetsAtPoint;
	}

	/** Marks the point and its conflicting points for one frame, red where they are claimed. */
	UFUNCTION( BlueprintCallable, Category = "Debug" )
	void DrawTargetDebug() const;

private:
	friend class AKRDrivingTargetList;
	friend class AKRVehicleSubsystem;

	/** Makes the station in whose dock area the point lies its host station. */
	void FindHostStation();
	/** Returns the actor that is docked here, if it is not the vehicle's own. */
	AActor* FindOtherDockedActor( const AKRWheeledVehicleInfo* info ) const;
	/** Claims this point alone, if its present holder may lose it. */
	void TakeClaim( AKRWheeledVehicleInfo* info );

	UFUNCTION()
	void OnRep_TargetSpeed() { TargetSpeedChanged(); }
	UFUNCTION()
	void OnRep_IsLoopTarget() { IsLoopTargetChanged(); }
	UFUNCTION()
	void OnRep_IsDockingTarget() { IsDockingTargetChanged(); }
	UFUNCTION()
	void OnRep_HostStation() { HostStationChanged(); }

	UFUNCTION( BlueprintImplementableEvent, Category = "Target Point" )
	void TargetSpeedChanged();
	UFUNCTION( BlueprintImplementableEvent, Category = "Target Point" )
	void IsLoopTargetChanged();
	UFUNCTION( BlueprintImplementableEvent, Category = "Target Point" )
	void IsDockingTargetChanged();
	UFUNCTION( BlueprintImplementableEvent, Category = "Target Point" )
	void HostStationChanged();

	// Only content calls these two.

	UFUNCTION( BlueprintImplementableEvent, Category = "Target Point" )
	void IsClaimedChanged();
	UFUNCTION( BlueprintImplementableEvent, Category = "Target Point" )
	void IsTemporaryChanged();

	/** It is the actor's owner as well, by which clients learn it. */
	UPROPERTY( Transient )
	TObjectPtr<AKRDrivingTargetList> mOwningList;

	UPROPERTY( SaveGame, Replicated )
	TObjectPtr<AKRTargetPoint> mNext;

	UPROPERTY( SaveGame, Replicated )
	float mWaitTime = 3.f;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_TargetSpeed )
	int32 mTargetSpeed = -1;

	/** The wait time of a new point, in seconds. */
	UPROPERTY( EditDefaultsOnly, Category = "Target Point" )
	float mDefaultWaitTime = 3.f;

	UPROPERTY( ReplicatedUsing=OnRep_IsLoopTarget )
	bool mIsLoopTarget = false;

	UPROPERTY( ReplicatedUsing=OnRep_IsDockingTarget )
	bool mIsDockingTarget = false;

	UPROPERTY( ReplicatedUsing=OnRep_HostStation )
	TWeakObjectPtr<AKRDockingStationInfo> mHostStation;

	TWeakObjectPtr<AKRWheeledVehicleInfo> mClaimedBy;

	/** The vehicle subsystem fills these four. The second set is a part of the first. */
	FTargetPointSet mConflictingTargets;
	FTargetPointSet mConflictingTargetsAtPoint;
	TArray<FVector> mPathSamples;
	/** A location near the middle of the segment that ends here, around which conflicting points are searched for. */
	FVector mPathLocation = FVector::ZeroVector;

	/** The list fills these four. */
	float mCachedTargetDistance = 0.f;
	float mCachedTimeToPrevious = 0.f;
	float mCachedTargetTime = 0.f;
	float mCachedPreviousKey = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Target Point", meta=(AllowPrivateAccess=true) )
	bool mIsLookedAt = false;
};
