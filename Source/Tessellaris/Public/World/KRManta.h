#pragma once

#include "GameFramework/Actor.h"
#include "Rendering/KRSignificanceInterface.h"
#include "KRManta.generated.h"

class AKRSplinePath;
class USkeletalMeshComponent;
class USplineComponent;

/** A creature of the scenery that flies along a path in a loop. The server replicates the time into the loop, and every machine moves the actor. */
UCLASS()
class TESSELLARIS_API AKRManta : public AActor, public IKRSignificanceInterface
{
	GENERATED_BODY()

public:
	AKRManta();

	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void Tick( float deltaSeconds ) override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	// IKRSignificanceInterface. The manta flies whether it is significant or not.
	void GainedSignificance_Implementation() override { mIsSignificant = true; }
	void LostSignificance_Implementation() override { mIsSignificant = false; }
	void GainedSignificance_Native() override;
	void LostSignificance_Native() override;
	float GetSignificanceRange() override { return mSignificanceRange; }

	/** Returns the seconds into the current loop. */
	UFUNCTION( BlueprintPure, Category = "Manta" )
	float GetCurrentTime() const { return mCurrentTime; }

	/** Returns the spline of the path; null without a path, and before play begins. */
	UFUNCTION( BlueprintPure, Category = "Manta" )
	USplineComponent* GetSpline() const { return mCachedSpline; }

private:
	/** Moves the actor to its place on the path. It stays where it is without a path or a skeletal mesh. */
	void UpdateManta();

	UPROPERTY()
	TObjectPtr<USplineComponent> mCachedSpline;

	UPROPERTY( EditAnywhere, Category = "Manta" )
	TObjectPtr<AKRSplinePath> mSplinePath;

	UPROPERTY()
	TObjectPtr<USkeletalMeshComponent> mCachedMesh;

	/** The fraction of the loop that lies behind the manta. */
	float mLoopProgress = 0.f;

	UPROPERTY( Replicated )
	float mCurrentTime = 0.f;

	/** For content; the native class does not read it. */
	UPROPERTY( EditAnywhere, Category = "Manta" )
	float mOffsetMagnitude = 0.f;

	UPROPERTY( EditAnywhere, Category = "Manta" )
	float mSecondsPerLoop = 900.f;

	bool mIsSignificant = false;

	UPROPERTY( EditAnywhere, Category = "Manta" )
	float mSignificanceRange = 130000.f;

	/** Whether the tick moves the actor. */
	UPROPERTY( EditAnywhere, Category = "Manta" )
	bool mTickTransform = true;

	/** Whether the manta closes the spline of its path or opens it. This changes the path actor itself. */
	UPROPERTY( EditAnywhere, Category = "Manta" )
	bool mIsClosedSplineLoop = true;
};
