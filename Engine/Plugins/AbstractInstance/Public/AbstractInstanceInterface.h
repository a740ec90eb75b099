#pragma once

#include "InstanceData.h"
#include "UObject/Interface.h"
#include "AbstractInstanceInterface.generated.h"

UINTERFACE(BlueprintType)
class ABSTRACTINSTANCE_API UAbstractInstanceInterface : public UInterface
{
	GENERATED_BODY()
};

/** A building of which parts, or all of it, are instances. */
class ABSTRACTINSTANCE_API IAbstractInstanceInterface
{
	GENERATED_BODY()

public:
	UFUNCTION(BlueprintNativeEvent, BlueprintCallable, Category=Instance)
	bool DoesContainLightweightInstances() const;
	virtual bool DoesContainLightweightInstances_Implementation() const { return false; }

	UFUNCTION(BlueprintNativeEvent, BlueprintCallable, Category=Instance)
	TArray<FInstanceData> GetActorLightweightInstanceData() const;
	virtual TArray<FInstanceData> GetActorLightweightInstanceData_Implementation() const { return {}; }

	/** Where the building stands, also while an instance alone stands for it. */
	UFUNCTION(BlueprintNativeEvent, BlueprintCallable, Category=Instance)
	FTransform GetLightweightInstanceActorTransform() const;
	virtual FTransform GetLightweightInstanceActorTransform_Implementation() const { return FTransform::Identity; }

	/** After instances that were put off have come. */
	UFUNCTION(BlueprintNativeEvent, BlueprintCallable, Category=Instance)
	void PostLazySpawnInstances();
	virtual void PostLazySpawnInstances_Implementation() {}

	virtual TArray<FInstanceHandle*> GetLightweightInstanceHandles() const { return {}; }
};
