#pragma once

#include "Buildables/KRBuildableFactory.h"
#include "InstancedSplineMeshComponent.h"
#include "Subsystems/WorldSubsystem.h"
#include "KRBuildableJumppad.generated.h"

class AKRCharacterBase;
class AKRVehicle;
class UBoxComponent;
class USplineComponent;

/** The simulated flight from a jump pad, in world space. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FTrajectoryData
{
	GENERATED_BODY()

	FVector LandingLocation = FVector::ZeroVector;
	/** The height of the highest point above the start. */
	float ApexHeight = 0.f;
	/** From the start to the landing location. */
	TArray<FVector> Points;
};

/** Counts the chained jumps of the players of one world, over all its jump pads. */
UCLASS()
class TESSELLARIS_API UKRJumpChainSubsystem : public UWorldSubsystem
{
	GENERATED_BODY()

public:
	/** Records a launch, and returns how many came before it without a pause of resetTime seconds. */
	int32 TrackLaunch( AKRCharacterPlayer& player, float resetTime );

private:
	struct FTrackedPlayer
	{
		TWeakObjectPtr<AKRCharacterPlayer> Player;
		int32 NumChainedBounces = 0;
		float LastLaunchTime = 0.f;
	};

	TArray<FTrackedPlayer> mTrackedPlayers;
};

/**
 * Charges a power bank, and throws the characters, vehicles and loose bodies that enter its launcher box to one landing location.
 *
 * The arc is simulated once. Each object then gets the velocity that carries it there from where it stands. Clients launch too, but only the server pays.
 * Of the vehicles, a client throws only that of its own player.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableJumppad : public AKRBuildableFactory
{
	GENERATED_BODY()

public:
	AKRBuildableJumppad();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	// AKRBuildableFactory
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	bool CanProduce_Implementation() const override { return mPowerBankCapacity > mCurrentPowerLevel && Super::CanProduce_Implementation(); }
	float GetProductionProgress() const override { return mPowerBankCapacity > 0.f ? mCurrentPowerLevel / mPowerBankCapacity : 0.f; }
	EProductionStatus GetProductionIndicatorStatus() const override;

	// The power bank, in megajoules

	UFUNCTION( BlueprintPure, Category = "Jump Pad" )
	float GetPowerBankCapacity() const { return mPowerBankCapacity; }
	UFUNCTION( BlueprintPure, Category = "Jump Pad" )
	float GetLaunchPowerCost() const { return mLaunchPowerCost; }
	UFUNCTION( BlueprintPure, Category = "Jump Pad" )
	float GetChargeRateMultiplier() const { return mChargeRateMultiplier; }
	UFUNCTION( BlueprintPure, Category = "Jump Pad" )
	float GetCurrentPowerLevel() const { return mCurrentPowerLevel; }
	UFUNCTION( BlueprintPure, Category = "Jump Pad" )
	bool HasPowerForLaunch() const { return mHasPowerForLaunch; }
	/** Returns how many launches the charge pays for; 0 if a launch costs nothing. */
	UFUNCTION( BlueprintPure, Category = "Jump Pad" )
	int32 GetNumAvailableCharges() const { return mLaunchPowerCost > 0.f ? FMath::FloorToInt32( mCurrentPowerLevel / mLaunchPowerCost ) : 0; }

	// The launch

	UFUNCTION( BlueprintPure, Category = "Jump Pad" )
	UBoxComponent* GetLauncherBoxComponent() const { return mLauncherBox; }
	UFUNCTION( BlueprintPure, Category = "Jump Pad" )
	UStaticMeshComponent* GetLauncherMeshComponent() const { return mLauncherMeshComponent; }
	UFUNCTION( BlueprintPure, Category = "Jump Pad" )
	float GetLaunchVelocity() const { return mLaunchVelocity; }
	UFUNCTION( BlueprintPure, Category = "Jump Pad" )
	float GetTrajectoryGravityMultiplier() const { return mTrajectoryGravityMultiplier; }
	UFUNCTION( BlueprintPure, Category = "Jump Pad" )
	const FTrajectoryData& GetTrajectoryData() const { return mTrajectoryData; }

	float GetLaunchAngle() const { return mLaunchAngle; }
	/** Tilts the launcher and simulates the arc. Clients receive the angle only once, so set it before the pad begins play. */
	UFUNCTION( BlueprintCallable, Category = "Jump Pad" )
	void SetLaunchAngle( float Angle );
	UFUNCTION( BlueprintPure, Category = "Jump Pad" )
	FVector GetLaunchDirection() const { return MakeLaunchDirection( GetActorQuat(), mLaunchAngle ); }
	/** Return the direction of a launch from a pad of this rotation, and the rotation of the launcher relative to its pad. */
	static FVector MakeLaunchDirection( const FQuat& padRotation, float launchAngle );
	static FRotator MakeLauncherRotation( float launchAngle ) { return FRotator::MakeFromEuler( FVector( 90.f - launchAngle, 0., 0. ) ); }

	UFUNCTION( BlueprintCallable, Category = "Jump Pad" )
	const FTrajectoryData& ResimulateTrajectory();
	/** Follows a flight until it hits something other than the pad, which may be null, but for at most ten seconds. */
	static FTrajectoryData SimulateTrajectory(
		const UWorld* pWorld, const FVector& StartLocation, const FVector& LaunchVector, float GravityMultiplier, const AKRBuildableJumppad* pJumpPad );
	/** Returns the velocity that passes the apex and ends at the landing location, limited to the pad's speed. It is not finite if no such arc exists. */
	FVector CalculateLaunchVelocity( const FVector& startLocation, float gravity ) const;
	/** Throws all that waits on the pad, and takes the cost once. Game thread only. */
	UFUNCTION( BlueprintCallable, Category = "Jump Pad" )
	virtual void Launch();

	// The preview of the arc

	/** Counts one more or one less who wants to see the arc. Its components are destroyed ten seconds after the last has left. */
	UFUNCTION( BlueprintCallable, Category = "Jump Pad" )
	void SetTrajectoryVisibility( bool Visible );
	UFUNCTION( BlueprintPure, Category = "Jump Pad" )
	bool ShouldDisplayTrajectory() const { return mShowTrajectoryCounter > 0; }
	UFUNCTION( BlueprintPure, Category = "Jump Pad" )
	FVector GetTrajectoryMeshScale() const { return mTrajectoryMeshScale; }
	UStaticMesh* GetTrajectorySplineMesh() const { return mTrajectorySplineMesh; }
	/** Removes the arrows from their component. */
	UFUNCTION( BlueprintCallable, Category = "Jump Pad" )
	void DestroySplineMesh();

protected:
	void Factory_TickProducing( float dt ) override;

	UFUNCTION( BlueprintImplementableEvent, Category = "Jump Pad" )
	void OnLaunch( float HighestLaunchSpeed );
	UFUNCTION( BlueprintImplementableEvent, Category = "Jump Pad" )
	void OnPlayerLaunched( AKRCharacterPlayer* pPlayer, int32 NumChainedBounces );

	UPROPERTY( EditDefaultsOnly, Category = "Jump Pad" )
	float mPowerBankCapacity = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Jump Pad" )
	float mLaunchPowerCost = 0.f;

	/** The share of the drawn power that reaches the bank. */
	UPROPERTY( EditDefaultsOnly, Category = "Jump Pad" )
	float mChargeRateMultiplier = 1.f;

	UPROPERTY( SaveGame )
	float mCurrentPowerLevel = 0.f;

	/** In centimetres a second. */
	UPROPERTY( EditDefaultsOnly, Category = "Jump Pad" )
	float mLaunchVelocity = 0.f;

	/** In degrees above the pad's right axis. */
	UPROPERTY( EditDefaultsOnly, SaveGame, ReplicatedUsing = OnRep_LaunchAngle, Category = "Jump Pad" )
	float mLaunchAngle = -1.f;

	/** The seconds without a launch after which a player's chain of jumps starts anew. */
	UPROPERTY( EditDefaultsOnly, Category = "Jump Pad" )
	float mPlayerChainJumpResetTime = 8.f;

	UPROPERTY( ReplicatedUsing = OnRep_HasPowerForLaunch )
	bool mHasPowerForLaunch = false;

	// What is in the launcher box and waits for a launch.
	UPROPERTY()
	TArray<TObjectPtr<UPrimitiveComponent>> ComponentsToLaunch;

	UPROPERTY()
	TArray<TObjectPtr<AKRCharacterBase>> CharactersToLaunch;

	UPROPERTY()
	TArray<TObjectPtr<AKRVehicle>> VehiclesToLaunch;

	UPROPERTY( VisibleAnywhere, Category = "Jump Pad" )
	TObjectPtr<UBoxComponent> mLauncherBox;

	FTrajectoryData mTrajectoryData;

	UPROPERTY( VisibleAnywhere, Category = "Jump Pad" )
	TObjectPtr<UStaticMeshComponent> mLauncherMeshComponent;

	/** The scale of the mesh that marks the landing location. */
	UPROPERTY( EditDefaultsOnly, Category = "Trajectory" )
	FVector mTrajectoryMeshScale = FVector::OneVector;

	UPROPERTY( EditDefaultsOnly, Category = "Trajectory" )
	FRotator mTrajectoryMeshRotation = FRotator::ZeroRotator;

	UPROPERTY( EditDefaultsOnly, Category = "Trajectory" )
	float mDestinationMeshHeightOffset = 400.f;

	UPROPERTY( EditDefaultsOnly, Category = "Trajectory" )
	TObjectPtr<UStaticMesh> mDestinationMesh;

	/** The mesh of one arrow. */
	UPROPERTY( EditDefaultsOnly, Category = "Trajectory" )
	TObjectPtr<UStaticMesh> mTrajectorySplineMesh;

	UPROPERTY( EditDefaultsOnly, Category = "Trajectory" )
	int32 mTrajectorySplineMeshNumPrimitiveDataFloats = 0;

	UPROPERTY( EditDefaultsOnly, Category = "Trajectory" )
	FSplineDataSettings mTrajectorySplineMeshSplineDataSettings;

	UPROPERTY( EditDefaultsOnly, Category = "Trajectory" )
	int32 mNumArrows = 5;

	// The components of the preview, which exist only while somebody wants to see it.
	UPROPERTY()
	TObjectPtr<UInstancedSplineMeshComponent> mTrajectorySplineComponent;

	UPROPERTY()
	TObjectPtr<UStaticMeshComponent> mDestinationMeshComponent;

	UPROPERTY()
	TObjectPtr<USplineComponent> mSplineComponent;

	FTimerHandle mKillTimer;

	UPROPERTY( EditDefaultsOnly, Category = "Trajectory" )
	float mTrajectoryGravityMultiplier = 1.f;

	int32 mShowTrajectoryCounter = 0;

private:
	UFUNCTION()
	void OnRep_LaunchAngle() { SetLaunchAngle( mLaunchAngle ); }
	/** Throws the vehicle of this machine's player, if it waits for the charge. The server's own launch does not move it, because its driver decides where it is. */
	UFUNCTION()
	void OnRep_HasPowerForLaunch();
	UFUNCTION()
	void OnOverlapBegin( UPrimitiveComponent* OverlappedComponent, AActor* OtherActor, UPrimitiveComponent* OtherComp, int32 OtherBodyIndex, bool bFromSweep,
		const FHitResult& SweepResult );
	UFUNCTION()
	void OnOverlapEnd( UPrimitiveComponent* OverlappedComp, AActor* OtherActor, UPrimitiveComponent* OtherComp, int32 OtherBodyIndex );

	/** Lets the character, vehicle or loose body to which a component belongs wait for the next launch. */
	void AddToLaunch( UPrimitiveComponent* component );
	/** Returns whether something waits and the charge pays for a launch. */
	bool IsReadyToLaunch() const;
	void LaunchIfReady();
	/** These throw one object and return its speed. They return 0, and leave it alone, if its velocity would not be finite. */
	double LaunchComponent( UPrimitiveComponent& component );
	double LaunchCharacter( AKRCharacterBase& character );
	double LaunchVehicle( AKRVehicle& vehicle );
	void SetPowerLevel( float level );

	void ConstructSplineFromTrajectoryData();
	void CreatePreviewMeshes();
	void GenerateSplineMesh();
	void UpdateDestinationLocation();
	void DestroyVisualizer();
};
