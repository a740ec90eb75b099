#pragma once

#include "Components/BoxComponent.h"
#include "Engine/TimerHandle.h"
#include "KRLadderComponent.generated.h"

class AKRCharacterPlayer;

/** The volume in front of a ladder, in which players can climb. Its X axis points from the climber into the ladder. An empty one costs nothing. */
UCLASS( ClassGroup=( Custom ), meta=( BlueprintSpawnableComponent ) )
class TESSELLARIS_API UKRLadderComponent : public UBoxComponent
{
	GENERATED_BODY()

public:
	void BeginPlay() override;
	/** Lets go of everybody who climbs the ladder. */
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void TickComponent( float deltaTime, ELevelTick tickType, FActorComponentTickFunction* thisTickFunction ) override;

	/** Lets each character in the volume grab the ladder if it can. A timer calls this while anybody is in the volume. */
	void Update();

	/** Returns the world axes that the component had when it was registered. */
	const FVector& GetLadderUpVector() const { return mUpVector; }
	const FVector& GetLadderForwardVector() const { return mForwardVector; }
	/** Returns how far a location is above the middle of the ladder, along the ladder. */
	double GetHeightAlongLadder( const FVector& location ) const { return ( location - GetComponentLocation() ) | mUpVector; }
	bool IsAboveTop( const FVector& location ) const;
	/** Returns the angle between a unit vector and the direction into the ladder, in degrees. */
	double GetAngleToLadder( const FVector& direction ) const;

	/** The ladder can be grabbed while both view and input are within this many degrees of it. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Ladder" )
	float mClimbableLookAngle = 20.f;

	/** A climber lets go when both view and input are turned away by more than this many degrees. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Ladder" )
	float mEndClimbingLookAngle = 70.f;

protected:
	void OnRegister() override;

private:
	UFUNCTION()
	void BeginPotentialClimberOverlap( UPrimitiveComponent* overlappedComp, AActor* other, UPrimitiveComponent* otherComp, int32 otherBodyIndex,
		bool isFromSweep, const FHitResult& sweepResult );
	UFUNCTION()
	void EndPotentialClimberOverlap( UPrimitiveComponent* overlappedComp, AActor* other, UPrimitiveComponent* otherComp, int32 otherBodyIndex );

	/** Makes the character fall if it climbs this ladder. */
	void DropClimber( const AKRCharacterPlayer* character ) const;

	/** The characters whose capsules overlap the volume. */
	UPROPERTY( Transient )
	TArray<TObjectPtr<AKRCharacterPlayer>> mPotentialClimbers;

	FTimerHandle mUpdateHandle;
	FVector mUpVector = FVector::UpVector;
	FVector mForwardVector = FVector::ForwardVector;
};
