#pragma once

#include "Animation/AnimInstance.h"
#include "Animation/AnimInstanceProxy.h"
#include "Buildables/KRBuildableTrainPlatform.h"
#include "KRAnimInstanceTrainDocking.generated.h"

/** Hands the state of a cargo platform to the animation of its hoist. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FAnimInstanceProxyTrainDocking : public FAnimInstanceProxy
{
	GENERATED_BODY()

	void PreUpdate( UAnimInstance* animInstance, float deltaSeconds ) override;

	/** Brings the hoist to where the vehicle has stopped. */
	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation" )
	FVector TranslationOffset = FVector::ZeroVector;

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation" )
	ETrainPlatformDockingStatus DockingStatus = ETrainPlatformDockingStatus::ETPDS_None;

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation" )
	bool HasPower = false;

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation" )
	bool IsFullLoad = false;

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation" )
	bool IsFullUnload = false;

	// The conditions of the animation's state machine.

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation" )
	bool ShouldEnterTransferState = false;

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation" )
	bool ShouldEnterOfflineState = false;
};

/** Animates the hoist that loads and unloads wagons. */
UCLASS()
class TESSELLARIS_API UKRAnimInstanceTrainDocking : public UAnimInstance
{
	GENERATED_BODY()

public:
	const FAnimInstanceProxyTrainDocking& GetProxy() const { return mProxy; }

protected:
	// The proxy is a member, so nothing is created or destroyed.
	FAnimInstanceProxy* CreateAnimInstanceProxy() override { return &mProxy; }
	void DestroyAnimInstanceProxy( FAnimInstanceProxy* proxy ) override {}

private:
	UPROPERTY( Transient, BlueprintReadOnly, Category = "Animation", meta = ( AllowPrivateAccess = "true" ) )
	FAnimInstanceProxyTrainDocking mProxy;
};
