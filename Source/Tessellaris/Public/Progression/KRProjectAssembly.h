#pragma once

#include "GameFramework/Actor.h"
#include "Save/KRSaveInterface.h"
#include "KRProjectAssembly.generated.h"

class AKRBuildableSpaceElevator;
class UKRGamePhase;
class USkeletalMeshComponent;

/** The structure that the players build together in space. A world has one, which hangs above the space elevator and ticks only on its way there. */
UCLASS( Blueprintable )
class TESSELLARIS_API AKRProjectAssembly : public AActor, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	AKRProjectAssembly();

	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void Tick( float dt ) override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }

	void SetSpaceElevator( AKRBuildableSpaceElevator* spaceElevator ) { mSpaceElevator = spaceElevator; }
	/** Starts the journey to the place above the elevator. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Project Assembly" )
	void UpdatePosition();

	UFUNCTION( BlueprintCallable, Category = "Project Assembly" )
	void SetIsPlayingLaunchSequence( bool isPlaying ) { mIsPlayingLaunchSequence = isPlaying; }
	UFUNCTION( BlueprintPure, Category = "Project Assembly" )
	bool IsPlayingLaunchSequence() const { return mIsPlayingLaunchSequence; }

protected:
	UFUNCTION( BlueprintNativeEvent )
	void BeginMoveToTarget();
	UFUNCTION( BlueprintNativeEvent )
	void OnTargetReached();
	/** For content; does nothing by itself. */
	UFUNCTION( BlueprintNativeEvent )
	void OnGamePhaseChanged( UKRGamePhase* currentGamePhase );

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Project Assembly" )
	TObjectPtr<USkeletalMeshComponent> mMainSkeletalMeshComponent;

	UPROPERTY( SaveGame )
	TObjectPtr<AKRBuildableSpaceElevator> mSpaceElevator;

	/** In units per second. */
	UPROPERTY( EditDefaultsOnly, Category = "Project Assembly" )
	float mMovementSpeed = 6000.f;

	/** The world height at which the assembly stays. */
	UPROPERTY( EditDefaultsOnly, Category = "Project Assembly" )
	float mProjectAssemblyHeight = 2350000.f;

	/** Data for content's handling of a phase change. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Project Assembly" )
	TMap<TSubclassOf<UObject>, int32> mGamePhaseMap;

private:
	/** Sets the target above the elevator. Returns false if there is no elevator. */
	bool UpdateTargetLocation();
	void SetIsMovingToTarget( bool isMoving );

	UFUNCTION()
	void OnRep_IsMovingToTarget();

	UPROPERTY( ReplicatedUsing=OnRep_IsMovingToTarget )
	bool mIsMovingToTarget = false;

	UPROPERTY( Replicated )
	FVector mTargetLocation = FVector::ZeroVector;

	bool mIsPlayingLaunchSequence = false;
};
