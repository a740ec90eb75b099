#pragma once

#include "Inventory/ItemAmount.h"
#include "Map/KRIconLibrary.h"
#include "Save/KRObjectReference.h"
#include "UObject/Class.h"
#include "KRBlueprintTypes.generated.h"

class AKRBuildable;
class APawn;
class UAbstractInstanceDataObject;
class UKRBlueprintCategory;
class UKRBlueprintSubCategory;
class UKRRecipe;

/** What players can edit of a blueprint. It is stored in the blueprint's configuration file. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FBlueprintRecord
{
	GENERATED_BODY()

	/** The version in which configuration files are written. */
	static constexpr int32 LatestConfigVersion = 3;

	/** Equals the name of the blueprint's files, without extension. Blueprint names are compared case-insensitively. */
	UPROPERTY( SaveGame, EditAnywhere, BlueprintReadWrite, Category = "Blueprint" )
	FString BlueprintName;

	UPROPERTY( SaveGame, EditAnywhere, BlueprintReadWrite, Category = "Blueprint" )
	FString BlueprintDescription;

	UPROPERTY( SaveGame, EditAnywhere, BlueprintReadWrite, Category = "Blueprint" )
	FPersistentGlobalIconId IconID;

	UPROPERTY( SaveGame, EditAnywhere, BlueprintReadWrite, Category = "Blueprint" )
	FLinearColor Color = FLinearColor::Black;

	/** Where this machine lists the blueprint; null for the undefined category. Neither saved nor sent. */
	UPROPERTY( BlueprintReadWrite, NotReplicated, Category = "Blueprint" )
	TObjectPtr<UKRBlueprintCategory> Category;
	UPROPERTY( BlueprintReadWrite, NotReplicated, Category = "Blueprint" )
	TObjectPtr<UKRBlueprintSubCategory> SubCategory;

	/** The position at which the descriptor is inserted into its sub-category. */
	UPROPERTY( SaveGame, EditAnywhere, BlueprintReadWrite, Category = "Blueprint" )
	int32 Priority = 0;

	/** The version of the file that the record was read from. The file of a negative version has no content. */
	int32 ConfigVersion = 0;
};

/** An item class and a count that can be read from a file without loading the class first. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FBlueprintItemAmount
{
	GENERATED_BODY()

	FBlueprintItemAmount() = default;
	explicit FBlueprintItemAmount( const FItemAmount& amount )
		: ItemClass( amount.ItemClass )
		, Amount( amount.Amount )
	{}
	FItemAmount ToItemAmount() const { return FItemAmount( ItemClass, Amount ); }

	/** Stores the class as an FObjectReferenceDisc. A class that cannot be loaded is read as null. */
	bool Serialize( FArchive& ar );

	UPROPERTY( BlueprintReadOnly, Category = "Blueprint" )
	TSubclassOf<UKRItemDescriptor> ItemClass;

	UPROPERTY( BlueprintReadOnly, Category = "Blueprint" )
	int32 Amount = 0;
};

template<> struct TStructOpsTypeTraits<FBlueprintItemAmount> : public TStructOpsTypeTraitsBase2<FBlueprintItemAmount>
{
	enum
	{
		WithSerializer = true
	};
};

/** What a blueprint file states about its content. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FBlueprintHeader
{
	GENERATED_BODY()

	/** The save version that the buildings were written in, and the changelist of the build that wrote them. */
	int32 SaveVersion = 0;
	int32 BuildVersion = 0;

	/** The name of the file, without extension. It is not part of the file. */
	UPROPERTY( BlueprintReadOnly, Category = "Blueprint" )
	FString BlueprintName;

	/** The dimensions of the designer in which the blueprint was made, in cells. */
	UPROPERTY( BlueprintReadOnly, Category = "Blueprint" )
	FIntVector Dimensions = FIntVector::ZeroValue;

	/** What placing the blueprint costs. */
	UPROPERTY( BlueprintReadOnly, Category = "Blueprint" )
	TArray<FBlueprintItemAmount> Cost;

	/** The recipes that the buildings were built with, as far as they could be loaded. Filled when the header is read from a file. */
	UPROPERTY( BlueprintReadOnly, Category = "Blueprint" )
	TArray<TSubclassOf<UKRRecipe>> Recipes;

	/** The same recipes as they are stored. */
	TArray<FObjectReferenceDisc> RecipeRefs;
};

/** The content of a blueprint file. The buildings are stored like those of a save. */
USTRUCT()
struct TESSELLARIS_API FBlueprintSaveData
{
	GENERATED_BODY()

	UPROPERTY()
	FBlueprintHeader Header;

	/** The table of contents, and the saved properties of the same objects in the same order. */
	UPROPERTY()
	TArray<uint8> TOCBytes;
	UPROPERTY()
	TArray<uint8> DataBytes;
};

/** The persistent form of a sub-category. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FBlueprintSubCategoryRecord
{
	GENERATED_BODY()

	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Blueprint" )
	FString SubCategoryName;

	/** The position in the category. */
	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Blueprint" )
	float MenuPriority = 0.f;

	/** Not 0 for the sub-category of the blueprints that no other one lists. */
	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Blueprint" )
	uint8 IsUndefined = 0;

	/** The names of the blueprints in this sub-category. */
	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Blueprint" )
	TArray<FString> BlueprintNames;
};

/** The persistent form of a category. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FBlueprintCategoryRecord
{
	GENERATED_BODY()

	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Blueprint" )
	FString CategoryName;

	/** A local icon id of the icon database; -1 for none. */
	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Blueprint" )
	int32 IconID = INDEX_NONE;

	/** The position among the categories. */
	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Blueprint" )
	float MenuPriority = 0.f;

	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Blueprint" )
	bool IsUndefined = false;

	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Blueprint" )
	TArray<FBlueprintSubCategoryRecord> SubCategoryRecords;
};

/** Names one version of a blueprint file. */
USTRUCT()
struct TESSELLARIS_API FBlueprintNameAndHash
{
	GENERATED_BODY()

	UPROPERTY()
	FString BlueprintName;

	/** The MD5 of the whole file, as 32 lower-case hexadecimal digits. */
	UPROPERTY()
	FString Hash;
};

/** Lists the blueprint files of one machine. */
USTRUCT()
struct TESSELLARIS_API FBlueprintManifest
{
	GENERATED_BODY()

	UPROPERTY()
	TArray<FBlueprintNameAndHash> Entries;
};

/** A lightweight building that takes part in a blueprint's build effect. */
USTRUCT()
struct TESSELLARIS_API FLightweightBuildEffectData
{
	GENERATED_BODY()

	UPROPERTY()
	int32 RuntimeDataIndex = INDEX_NONE;

	UPROPERTY()
	TSubclassOf<AKRBuildable> BuildableClass;

	UPROPERTY()
	TObjectPtr<UAbstractInstanceDataObject> AbstractInstanceData;
};

/** The build effect of one placed blueprint. The server announces it, and each machine starts it when all of its buildings have arrived. */
USTRUCT()
struct TESSELLARIS_API FBlueprintBuildEffectData
{
	GENERATED_BODY()

	/** Where the blueprint was placed. */
	UPROPERTY()
	FTransform Transform;

	UPROPERTY()
	int32 ID = INDEX_NONE;

	/** How many buildings carry this id, the lightweight ones included. */
	UPROPERTY()
	int32 NumBuildables = 0;

	/** What has arrived on this machine. */
	UPROPERTY( NotReplicated )
	TArray<TObjectPtr<AKRBuildable>> Buildables;
	UPROPERTY( NotReplicated )
	TArray<FLightweightBuildEffectData> LightweightData;

	/** Who placed the blueprint. */
	UPROPERTY()
	TWeakObjectPtr<APawn> Instigator;

	/** How long this machine has been waiting for the buildings or for the announcement. */
	float SecondsWaited = 0.f;
};
