#pragma once

#include "CoreMinimal.h"
#include "Engine/DeveloperSettings.h"
#include "UObject/SoftObjectPtr.h"
#include "KRPlayerSettings.generated.h"

class UCameraAnimationSequence;
class UKRItemDescriptor;
class UKRRecipe;

/** The colours that identify a player to the others. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FPlayerColorData
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Color" )
	FLinearColor PingColor = FLinearColor( 0.f, 0.f, 0.f, 0.f );

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Color" )
	FLinearColor NametagColor = FLinearColor( 0.f, 0.f, 0.f, 0.f );

	friend bool operator==( const FPlayerColorData& A, const FPlayerColorData& B ) { return A.PingColor == B.PingColor && A.NametagColor == B.NametagColor; }
};

/** A recipe, and how many times its ingredients are given. */
USTRUCT()
struct TESSELLARIS_API FRecipeAmountPair
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, Category = "Recipe" )
	TSoftClassPtr<UKRRecipe> Recipe;

	UPROPERTY( EditAnywhere, Category = "Recipe" )
	int32 Amount = 0;
};

/** The start items of one tier. */
USTRUCT()
struct TESSELLARIS_API FRecipeAmounts
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, Category = "Recipe" )
	TArray<FRecipeAmountPair> RecipeAmountPairs;
};

/** Project settings that apply to every player. */
UCLASS( config=Game, defaultconfig, meta=(DisplayName="Player Settings") )
class TESSELLARIS_API UKRPlayerSettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	/** The player colours, in the order in which they are handed out. */
	UPROPERTY( config, EditAnywhere, Category = "Color" )
	TArray<FPlayerColorData> mPlayerColors;

	/** The colour of a body whose player is away, on its name tag and on the map. */
	UPROPERTY( config, EditAnywhere, Category = "Color" )
	FLinearColor mOfflinePlayerColor = FLinearColor( 0.5f, 0.5f, 0.5f );

	/** The name tag of a body whose player's name is not known. */
	UPROPERTY( config, EditAnywhere, Category = "Name Tag" )
	FText mNoCachedPlayerName;

	/** What each player finds in his inventory when he first joins a world. */
	UPROPERTY( config, EditAnywhere, Category = "Inventory" )
	TMap<TSoftClassPtr<UKRItemDescriptor>, int32> mStartingItems;

	/** The first player of a world gets the ingredients of these recipes, for all tiers up to and including the starting tier. */
	UPROPERTY( config, EditAnywhere, Category = "Inventory" )
	TMap<int32, FRecipeAmounts> mRecipesToGivePlayersPerTier;

	// The slots that a player has before any are unlocked.
	UPROPERTY( config, EditAnywhere, Category = "Inventory" )
	int32 mDefaultPlayerInventorySlots = 0;

	UPROPERTY( config, EditAnywhere, Category = "Inventory" )
	int32 mDefaultArmEquipmentSlots = 0;

	UPROPERTY( config, EditAnywhere, Category = "Inventory" )
	int32 mDefaultUploadSlots = 0;

	/** How the camera bobs while a player walks with empty hands, and while he sprints with them. */
	UPROPERTY( config, EditAnywhere, Category = "Camera" )
	TSoftObjectPtr<UCameraAnimationSequence> mDefaultWalkHeadBobCameraAnim;

	UPROPERTY( config, EditAnywhere, Category = "Camera" )
	TSoftObjectPtr<UCameraAnimationSequence> mDefaultSprintHeadBobCameraAnim;
};
