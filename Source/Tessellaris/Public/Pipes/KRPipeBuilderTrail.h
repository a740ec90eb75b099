#pragma once

#include "GameFramework/Actor.h"
#include "KRPipeBuilderTrail.generated.h"

class AKRBuildablePipeline;
class USplineComponent;

/**
 * Follows a pipe builder and plays the build effects of the pipelines that it lays, one after the other. A pipeline is hidden until its turn comes.
 *
 * Only the server's trail has pipelines. Content tells it when an effect has ended.
 */
UCLASS()
class TESSELLARIS_API AKRPipeBuilderTrail : public AActor
{
	GENERATED_BODY()

public:
	AKRPipeBuilderTrail() { PrimaryActorTick.bCanEverTick = true; }

	// AActor
	/** Shows the pipelines that still wait. */
	void Destroyed() override;
	void Tick( float deltaSeconds ) override;

	/** Hides a pipeline, and queues its build effect. */
	UFUNCTION( BlueprintCallable, Category = "Pipe Builder" )
	void AddPipeline( AKRBuildablePipeline* pipeline );
	/** Shows the current pipeline with its build effect. */
	UFUNCTION( BlueprintCallable, Category = "Pipe Builder" )
	void PlayBuildEffect();
	/** Lets the next pipeline have its turn. */
	UFUNCTION( BlueprintCallable, Category = "Pipe Builder" )
	void EffectDone() { mCurrentPipeline = nullptr; }
	/** Takes the next pipeline, unless there is a current one, and prepares to follow its spline. Content moves the trail. */
	UFUNCTION( BlueprintCallable, Category = "Pipe Builder" )
	void StartSplineMovement();

	UFUNCTION( BlueprintPure, Category = "Pipe Builder" )
	AKRBuildablePipeline* GetCurrentPipeline() const { return mCurrentPipeline; }

protected:
	UPROPERTY( BlueprintReadOnly, Category = "Pipe Builder" )
	TArray<TObjectPtr<AKRBuildablePipeline>> mPipesToTraverse;

	UPROPERTY( BlueprintReadOnly, Category = "Pipe Builder" )
	TObjectPtr<AKRBuildablePipeline> mCurrentPipeline;

	/** These belong to the movement along the current pipeline. */
	UPROPERTY( BlueprintReadOnly, Category = "Pipe Builder" )
	TObjectPtr<USplineComponent> mSpline;

	UPROPERTY( BlueprintReadWrite, Category = "Pipe Builder" )
	float mDistanceAlongSpline = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Pipe Builder" )
	float mSplineLength = 0.f;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Pipe Builder" )
	float mSpeed = 5.f;

	UPROPERTY( BlueprintReadOnly, Category = "Pipe Builder" )
	bool mIsFollowingSpline = false;

private:
	/** Makes the first pipeline of the queue the current one, which may be null. */
	void TakeNextPipeline();
};
