#pragma once

#include "Buildables/KRFAnimInstanceFactory.h"
#include "Kismet/BlueprintFunctionLibrary.h"
#include "MachineAnimationEvents.generated.h"

class AKRBuildableFactory;

/** The bodies of the events of machines that move. */
UCLASS()
class SAMPLECONTENT_API UMachineAnimationEvents : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Reports a machine's production status and potential to its vertex-animated meshes, now and at each change, and registers them for significance. */
	UFUNCTION()
	static void ConnectAnimatedMeshes( AKRBuildableFactory* machine );
};

/** Plays the cycle of a machine again and again, so that one run takes as long as one production cycle. */
UCLASS()
class SAMPLECONTENT_API UMachineAnimInstance : public UKRFAnimInstanceFactory
{
	GENERATED_BODY()

public:
	void NativeUpdateAnimation( float deltaSeconds ) override;

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Animation" )
	TObjectPtr<UAnimMontage> mCycleMontage;
};
