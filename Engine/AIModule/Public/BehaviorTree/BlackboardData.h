#pragma once

#include "Engine/DataAsset.h"
#include "Templates/SubclassOf.h"
#include "BlackboardData.generated.h"

/** The kind of value under a blackboard key. */
UCLASS(Abstract)
class AIMODULE_API UBlackboardKeyType : public UObject
{
	GENERATED_BODY()
};

UCLASS()
class AIMODULE_API UBlackboardKeyType_Object : public UBlackboardKeyType
{
	GENERATED_BODY()
};

UCLASS()
class AIMODULE_API UBlackboardKeyType_Float : public UBlackboardKeyType
{
	GENERATED_BODY()
};

USTRUCT()
struct AIMODULE_API FBlackboardEntry
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, Category=Blackboard)
	FName EntryName;

	UPROPERTY(EditAnywhere, Instanced, Category=Blackboard)
	TObjectPtr<UBlackboardKeyType> KeyType;
};

/** The keys of a blackboard. */
UCLASS(BlueprintType)
class AIMODULE_API UBlackboardData : public UDataAsset
{
	GENERATED_BODY()

public:
	/** Another blackboard whose keys this one has too. */
	UPROPERTY(EditAnywhere, Category=Parent)
	TObjectPtr<UBlackboardData> Parent;

	UPROPERTY(EditAnywhere, Category=Blackboard)
	TArray<FBlackboardEntry> Keys;

	/** Returns the kind of value under a key, or null for an unknown key. */
	TSubclassOf<UBlackboardKeyType> GetKeyType(const FName& KeyName) const;
};
