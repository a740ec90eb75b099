#pragma once

#include "BehaviorTree/BlackboardData.h"
#include "Components/ActorComponent.h"
#include "BlackboardComponent.generated.h"

/**
 * Holds what a controller's logic knows, under the keys of a blackboard asset. A write to an unknown key, or with another kind of value, is
 * ignored. A read of a value that was never set returns null or zero.
 */
UCLASS(ClassGroup=AI, meta=(BlueprintSpawnableComponent), hidecategories=(Sockets, Collision))
class AIMODULE_API UBlackboardComponent : public UActorComponent
{
	GENERATED_BODY()

public:
	/** Takes over the keys of an asset, and forgets all values. */
	bool InitializeBlackboard(UBlackboardData& NewAsset);
	UBlackboardData* GetBlackboardAsset() const { return BlackboardAsset; }

	UFUNCTION(BlueprintCallable, Category="AI|Components|Blackboard")
	UObject* GetValueAsObject(const FName& KeyName) const;
	UFUNCTION(BlueprintCallable, Category="AI|Components|Blackboard")
	float GetValueAsFloat(const FName& KeyName) const;
	UFUNCTION(BlueprintCallable, Category="AI|Components|Blackboard")
	void SetValueAsObject(const FName& KeyName, UObject* ObjectValue);
	UFUNCTION(BlueprintCallable, Category="AI|Components|Blackboard")
	void SetValueAsFloat(const FName& KeyName, float FloatValue);
	UFUNCTION(BlueprintCallable, Category="AI|Components|Blackboard")
	void ClearValue(const FName& KeyName);

private:
	bool HasKeyOfType(const FName& KeyName, const UClass* KeyType) const;

	UPROPERTY(Transient)
	TObjectPtr<UBlackboardData> BlackboardAsset;

	/** Only values that were set have an entry. An object that is destroyed reads as null. */
	TMap<FName, TWeakObjectPtr<UObject>> Objects;
	TMap<FName, float> Numbers;
};
