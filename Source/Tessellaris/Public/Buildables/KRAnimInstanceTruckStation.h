#pragma once

#include "Animation/AnimInstance.h"
#include "Animation/AnimInstanceProxy.h"
#include "KRAnimInstanceTruckStation.generated.h"

/** Turns the state of a truck station into the values that its animation reads. PreUpdate runs on the game thread, and Update may run on a worker. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FAnimInstanceProxyTruckStation : public FAnimInstanceProxy
{
	GENERATED_BODY()

	void Initialize( UAnimInstance* animInstance ) override;
	void PreUpdate( UAnimInstance* animInstance, float deltaSeconds ) override;
	void Update( float deltaSeconds ) override;

	/** The state machine whose transitions to the offline state wait for the end of an animation. */
	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation" )
	FName StateMachineName;

	/** How fast the unloading plays, from 0 to 1. */
	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation" )
	float AnimPlayRate = 0.f;

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation" )
	float RampUpTime = 0.f;

	/** Nothing sets this, so the unloading stops at once. */
	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation" )
	float RampDownTime = 0.f;

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation" )
	bool HasPower = false;

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation" )
	bool IsLoading = false;

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation" )
	bool IsUnloading = false;

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation" )
	bool IsProducing = false;

	// The conditions of the animation's state machine.

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation" )
	bool OfflineToLoadTransition = false;

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation" )
	bool OfflineToUnloadTransition = false;

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation" )
	bool LoadToOfflineTransition = false;

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation" )
	bool UnloadToOfflineTransition = false;
};

/** Animates a truck station while it loads and unloads trucks. */
UCLASS()
class TESSELLARIS_API UKRAnimInstanceTruckStation : public UAnimInstance
{
	GENERATED_BODY()

public:
	const FAnimInstanceProxyTruckStation& GetProxy() const { return mProxy; }

protected:
	// The proxy is a member, so nothing is created or destroyed.
	FAnimInstanceProxy* CreateAnimInstanceProxy() override { return &mProxy; }
	void DestroyAnimInstanceProxy( FAnimInstanceProxy* proxy ) override {}

private:
	friend struct FAnimInstanceProxyTruckStation;

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation", meta = ( AllowPrivateAccess = "true" ) )
	FAnimInstanceProxyTruckStation mProxy;

	UPROPERTY( EditAnywhere, Category = "Animation" )
	float mRampUpTime = 0.f;

	/** The proxy does not take this over. */
	UPROPERTY( EditAnywhere, Category = "Animation" )
	float mRampDownTime = 0.f;

	UPROPERTY( EditAnywhere, Category = "Animation" )
	FName mStateMachineName;
};
