#pragma once

#include "Engine/HitResult.h"
#include "WheeledVehicles/KRVehicle.h"
#include "KRPipeBuilder.generated.h"

class AKRBuildablePipelineSupport;
class AKRPipeBuilderTrail;
class AKRPipelineSupportHologram;
class AKRSplineHologram;
class UCurveFloat;
class UFloatingPawnMovement;

/** The recipes of a pipeline and of its supports. */
USTRUCT( BlueprintType )
struct FSplineSupportPair
{
	GENERATED_BODY()

	UPROPERTY( EditDefaultsOnly, Category = "Pipe Builder" )
	TSubclassOf<UKRRecipe> SplineSupportRecipeClass;

	UPROPERTY( EditDefaultsOnly, Category = "Pipe Builder" )
	TSubclassOf<UKRRecipe> SplineRecipeClass;
};

/**
 * A vehicle that lays a pipeline on its way.
 *
 * While it is ready, a pipeline hologram leads from the last end to the place that the driver aims at, where a support hologram stands. Primary fire builds
 * both and moves the builder past that place. Secondary fire only moves the builder, which is no longer ready then.
 *
 * The server owns the holograms and builds. The driver's machine tells it the aim, and runs the same moves. It also keeps its own value of IsReadyToBuild,
 * so content has to set up the builder on both.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKRPipeBuilder : public AKRVehicle
{
	GENERATED_BODY()

public:
	AKRPipeBuilder();

	// AKRVehicle
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void Destroyed() override;
	void Tick( float deltaTime ) override;
	/** Also destroys the trail and the last support. */
	void Dismantle_Implementation() override;

	/** Selects a pair of recipes. An index behind the last pair selects the first one, and a negative index the last one. */
	UFUNCTION( BlueprintCallable, Category = "Pipe Builder" )
	void SetRecipeFromIndex( int32 newIndex );
	UFUNCTION( BlueprintPure, Category = "Pipe Builder" )
	int32 GetRecipeIndex() const { return mRecipeIndex; }
	UFUNCTION( BlueprintPure, Category = "Pipe Builder" )
	AKRPipeBuilderTrail* GetTrail() const { return mTrail; }
	UFUNCTION( BlueprintPure, Category = "Pipe Builder" )
	USceneComponent* GetPipeSupportLocation() const { return mPipeSupportLocation; }

	/** Spawns the holograms that are missing. Does nothing on a client, which receives those of the server. */
	UFUNCTION( BlueprintCallable, Category = "Pipe Builder" )
	void SpawnHolograms();
	/** Builds a support at the builder, starts a pipeline on it and makes the builder ready. Does nothing without recipes. */
	UFUNCTION( BlueprintCallable, Category = "Pipe Builder" )
	void SetupSplineAndSupport();
	/** Destroys the holograms. The builder is no longer ready. */
	UFUNCTION( BlueprintCallable, Category = "Pipe Builder" )
	void ClearSplineAndSupport();
	/** Shows or hides the holograms. While the builder is ready, the next aim shows them again. */
	UFUNCTION( BlueprintCallable, Category = "Pipe Builder" )
	void SetHologramsActive( bool isActive );

	/**
	 * Starts a move, and builds unless the pipeline would have an impossible shape. Does nothing while the builder is not ready or the driver aims at
	 * nothing. On a client, also runs on the server.
	 */
	UFUNCTION( BlueprintCallable, Category = "Pipe Builder" )
	void OnPrimaryFirePressed();
	/** Clears the holograms, and starts a move if the driver aims at something. On a client, also runs on the server. */
	UFUNCTION( BlueprintCallable, Category = "Pipe Builder" )
	void OnSecondaryFirePressed();

	bool IsReadyToBuild() const { return mIsReadyToBuild; }
	/** Moves the builder on, from the start of the current move to its end. */
	void TickMove( float deltaTime );

protected:
	UPROPERTY( VisibleAnywhere, BlueprintReadOnly, Category = "Pipe Builder" )
	TObjectPtr<UFloatingPawnMovement> mMovementComponent;

	/** Where the builder's own support stands, and where each move starts. */
	UPROPERTY( VisibleAnywhere, BlueprintReadOnly, Category = "Pipe Builder" )
	TObjectPtr<USceneComponent> mPipeSupportLocation;

	UPROPERTY( Replicated, BlueprintReadOnly, Category = "Pipe Builder" )
	TObjectPtr<AKRSplineHologram> mSplineHologram;

	UPROPERTY( Replicated, BlueprintReadOnly, Category = "Pipe Builder" )
	TObjectPtr<AKRPipelineSupportHologram> mSupportHologram;

	/** The selected pair of recipes. */
	UPROPERTY( BlueprintReadOnly, Category = "Pipe Builder" )
	TSubclassOf<UKRRecipe> mCurrentSplineSupportRecipeClass;

	UPROPERTY( BlueprintReadOnly, Category = "Pipe Builder" )
	TSubclassOf<UKRRecipe> mCurrentSplineRecipeClass;

	/** The last support that the builder has built. */
	UPROPERTY( Replicated, BlueprintReadOnly, Category = "Pipe Builder" )
	TObjectPtr<AKRBuildablePipelineSupport> mInternalSplineSupport;

	/** What the driver aims at. */
	UPROPERTY( BlueprintReadOnly, Category = "Pipe Builder" )
	FHitResult mHitResult;

	UPROPERTY( BlueprintReadOnly, Category = "Pipe Builder" )
	bool mIsMoving = false;

	UPROPERTY( BlueprintReadOnly, Category = "Pipe Builder" )
	FVector mMoveStart = FVector::ZeroVector;

	UPROPERTY( BlueprintReadOnly, Category = "Pipe Builder" )
	FVector mMoveEnd = FVector::ZeroVector;

	/** The progress of the current move, from 0 to 1. */
	UPROPERTY( BlueprintReadOnly, Category = "Pipe Builder" )
	float mMoveAlpha = 0.f;

	/** The seconds that a move takes. */
	UPROPERTY( EditDefaultsOnly, Category = "Pipe Builder" )
	float mMoveTime = 3.f;

	/** The additional height over the progress of a move. It should end above 0, because a move downhill may end below the ground. */
	UPROPERTY( EditDefaultsOnly, Category = "Pipe Builder" )
	TObjectPtr<UCurveFloat> mHeightCurve;

	UPROPERTY( EditDefaultsOnly, Category = "Pipe Builder" )
	TSubclassOf<AKRPipeBuilderTrail> mTrailClass;

	UPROPERTY( Replicated, BlueprintReadOnly, Category = "Pipe Builder" )
	TObjectPtr<AKRPipeBuilderTrail> mTrail;

	UPROPERTY( EditDefaultsOnly, Category = "Pipe Builder" )
	TArray<FSplineSupportPair> mSplineAndSupportData;

	UPROPERTY( BlueprintReadOnly, Category = "Pipe Builder" )
	int32 mRecipeIndex = 0;

	UPROPERTY( BlueprintReadOnly, Category = "Pipe Builder" )
	bool mIsReadyToBuild = false;

	/** How far past the aimed place a move ends. */
	UPROPERTY( EditDefaultsOnly, Category = "Pipe Builder" )
	float mTrailDistance = 500.f;

private:
	UFUNCTION( Server, Reliable, WithValidation )
	void Server_PrimaryFire();
	UFUNCTION( Server, Reliable, WithValidation )
	void Server_SecondaryFire();
	/** Is ignored if the hit is not finite, or if nobody could aim so far. */
	UFUNCTION( Server, Reliable, WithValidation )
	void Server_UpdateHitResult( const FHitResult& inHitResult );

	void UpdateAim( const APlayerController& driver );
	void StartMove();

	/** The world time of the last step of a move. */
	double mLastMoveTime = 0.0;

	/** Starts the next pipeline at a hit. */
	void StartPipeline( const FHitResult& hit );
	/** Moves the holograms to the aim. Returns whether the pipeline can be built there. */
	bool PlaceHolograms();
	void BuildPipeline();
};
