#pragma once

#include "InstanceData.h"
#include "UObject/Interface.h"
#include "AbstractInstanceInterface.generated.h"

UINTERFACE(BlueprintType)
class ABSTRACTINSTANCE_API UAbstractInstanceInterface : public UInterface
{
	GENERATED_BODY()
};

/** Implemented by buildings that are shown by mesh instances, completely or in part. */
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

	/** Returns the transform of the building, even while there is only an instance and no actor. */
	UFUNCTION(BlueprintNativeEvent, BlueprintCallable, Category=Instance)
	FTransform GetLightweightInstanceActorTransform() const;
	virtual FTransform GetLightweightInstanceActorTransform_Implementation() const { return FTransform::Identity; }

	/** Called after instances that are created with a delay have been created. */
	UFUNCTION(BlueprintNativeEvent, BlueprintCallable, Category=Instance)
	void PostLazySpawnInstances();
	virtual void PostLazySpawnInstances_Implementation() {}

	virtual TArray<FInstanceHandle*> GetLightweightInstanceHandles() const { return {}; }
};
