/*
 * Declares the native classes, the row and the interface on which the content tests build. Content
 * files derive classes from the item, fill its properties and bind its event, while the asset
 * shows in which order linked objects are loaded. Each property is of a different kind, so that
 * each kind of value is read from text at least once.
 */
#pragma once

#include "Engine/DataAsset.h"
#include "Engine/DataTable.h"
#include "GameplayTagContainer.h"
#include "Internationalization/Text.h"
#include "Templates/SubclassOf.h"
#include "UObject/Interface.h"
#include "UObject/NoExportTypes.h"
#include "UObject/Object.h"
#include "UObject/SoftObjectPtr.h"
#include "ContentKinds.generated.h"

UINTERFACE()
class UContentMarker : public UInterface
{
	GENERATED_BODY()
};

class IContentMarker
{
	GENERATED_BODY()
};

/** What an unlock gives; owned by its schematic. */
UCLASS(EditInlineNew, DefaultToInstanced)
class UContentUnlock : public UObject
{
	GENERATED_BODY()

public:
	UPROPERTY(EditAnywhere)
	TArray<TSubclassOf<UObject>> Items;

	int32 NumPostLoads = 0;
	void PostLoad() override
	{
		Super::PostLoad();
		++NumPostLoads;
	}
};

UCLASS()
class UContentItem : public UObject
{
	GENERATED_BODY()

public:
	UPROPERTY(EditAnywhere)
	FText DisplayName;

	UPROPERTY(EditAnywhere)
	int32 StackSize = 100;

	/* Has an entry from the start, so that adding to the native list can be told from replacing
	   it. */
	UPROPERTY(EditAnywhere)
	TArray<FName> Labels = { TEXT("Native") };

	UPROPERTY(EditAnywhere)
	TSubclassOf<UContentItem> MadeFrom;

	/* Soft, so it holds the path of a class and does not load it. */
	UPROPERTY(EditAnywhere)
	TSoftClassPtr<UContentItem> MadeInto;

	UPROPERTY(EditAnywhere)
	FGameplayTag Tag;

	/* Instanced: each item owns its unlocks, and a new item gets copies instead of sharing those
	   of the class default. */
	UPROPERTY(EditAnywhere, Instanced)
	TArray<TObjectPtr<UContentUnlock>> Unlocks;

	/* Callers use GetPoints. It runs the body that content binds, or else
	   GetPoints_Implementation, which returns the factor unchanged. */
	UFUNCTION(BlueprintNativeEvent)
	int32 GetPoints(int32 Factor) const;
	int32 GetPoints_Implementation(int32 Factor) const { return Factor; }
};

/** Stands in for the library with the native bodies of content's events. */
UCLASS()
class UContentBodies : public UObject
{
	GENERATED_BODY()

public:
	/* Uses the item's own stack size, so the result also shows which object the event was called
	   on: 200 and 3 give 600. */
	UFUNCTION()
	static int32 TenPoints(const UContentItem* Item, int32 Factor) { return Item->StackSize * Factor; }
};

USTRUCT()
struct FContentRow : public FTableRowBase
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere)
	TSubclassOf<UContentItem> Item;

	UPROPERTY(EditAnywhere)
	int32 Points = 0;
};

UCLASS()
class UContentAsset : public UPrimaryDataAsset
{
	GENERATED_BODY()

public:
	UPROPERTY(EditAnywhere)
	TObjectPtr<UContentAsset> Other;

	UPROPERTY(EditAnywhere)
	int32 Number = 0;

	/** Everything that the other one says must be there by now. */
	int32 OtherNumberInPostLoad = 0;
	void PostLoad() override
	{
		Super::PostLoad();
		/* Keeps what could be seen at this moment; a number that was filled in later would leave 0
		   here. */
		OtherNumberInPostLoad = Other ? Other->Number : 0;
	}
};
