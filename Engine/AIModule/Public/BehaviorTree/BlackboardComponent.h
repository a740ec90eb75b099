#pragma once

#include "BehaviorTree/BlackboardData.h"
#include "Components/ActorComponent.h"
#include "BlackboardComponent.generated.h"

/**
 * Holds what a controller's logic knows, under the keys of a blackboard asset. A write to an unknown key, or with another kind of value, is
 * ignored. A read of a value that was never set returns null or zero, and for a vector FAISystem::InvalidLocation.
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
	int32 GetValueAsInt(const FName& KeyName) const;
	UFUNCTION(BlueprintCallable, Category="AI|Components|Blackboard")
	bool GetValueAsBool(const FName& KeyName) const;
	UFUNCTION(BlueprintCallable, Category="AI|Components|Blackboard")
	FVector GetValueAsVector(const FName& KeyName) const;
	UFUNCTION(BlueprintCallable, Category="AI|Components|Blackboard")
	FName GetValueAsName(const FName& KeyName) const;
	UFUNCTION(BlueprintCallable, Category="AI|Components|Blackboard")
	void SetValueAsObject(const FName& KeyName, UObject* ObjectValue);
	UFUNCTION(BlueprintCallable, Category="AI|Components|Blackboard")
	void SetValueAsFloat(const FName& KeyName, float FloatValue);
	UFUNCTION(BlueprintCallable, Category="AI|Components|Blackboard")
	void SetValueAsInt(const FName& KeyName, int32 IntValue);
	UFUNCTION(BlueprintCallable, Category="AI|Components|Blackboard")
	void SetValueAsBool(const FName& KeyName, bool BoolValue);
	UFUNCTION(BlueprintCallable, Category="AI|Components|Blackboard")
	void SetValueAsVector(const FName& KeyName, FVector VectorValue);
	UFUNCTION(BlueprintCallable, Category="AI|Components|Blackboard")
	void SetValueAsName(const FName& KeyName, FName NameValue);
	UFUNCTION(BlueprintCallable, Category="AI|Components|Blackboard")
	void ClearValue(const FName& KeyName);
	UFUNCTION(BlueprintCallable, Category="AI|Components|Blackboard")
	bool IsVectorValueSet(const FName& KeyName) const;

private:
	bool HasKeyOfType(const FName& KeyName, const UClass* KeyType) const;

	UPROPERTY(Transient)
	TObjectPtr<UBlackboardData> BlackboardAsset;

	/** Only values that were set have an entry. An object that is destroyed reads as null. */
	TMap<FName, TWeakObjectPtr<UObject>> Objects;
	TMap<FName, double> Numbers; // also those of Boolean and whole values
	TMap<FName, FVector> Vectors;
	TMap<FName, FName> Names;
};
