#pragma once

#include "Factory/KRMaterialEffect_Build.h"
#include "Kismet/BlueprintFunctionLibrary.h"
#include "EffectContent.generated.h"

class AKRBuildEffectActor;

/** A material effect that covers its building, runs the parameter "Progress" from 0 to 1, and stops when its duration is over. */
UCLASS()
class SAMPLECONTENT_API UTimedMaterialEffect : public UKRMaterialEffect_Build
{
	GENERATED_BODY()

protected:
	void PreStarted_Implementation() override;
	void OnUpdate_Implementation( float deltaTime ) override;

	/** Whether the effect plays on copies of a building's abstract instances, which a build effect hides. */
	UPROPERTY( EditDefaultsOnly, Category = "Material Effect" )
	bool mCopiesInstances = false;

private:
	float mElapsed = 0.f;
};

/** The bodies of the events of the build effect actor. */
UCLASS()
class SAMPLECONTENT_API UBuildEffectEvents : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Lets the item arrive after a short flight, and materialises its share of the batch. */
	UFUNCTION()
	static void ThrowItem(
		AKRBuildEffectActor* effect, const FTransform& SpawnLocation, FVector TargetLocation, float TargetExtent, TSubclassOf<UKRItemDescriptor> Item );
};
