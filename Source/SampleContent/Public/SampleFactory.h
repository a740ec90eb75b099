#pragma once

#include "GameFramework/Actor.h"
#include "Inventory/ItemAmount.h"
#include "SampleFactory.generated.h"

class UKRRecipe;

/** A rectangle of foundations. */
USTRUCT()
struct SAMPLECONTENT_API FSampleFloor
{
	GENERATED_BODY()

	UPROPERTY()
	TSubclassOf<UKRRecipe> Recipe;

	/** Where the first foundation stands. The others follow along X and Y. */
	UPROPERTY()
	FVector Location = FVector::ZeroVector;

	UPROPERTY()
	FIntPoint NumFoundations = FIntPoint( 1, 1 );
};

/** A machine, a store or a pole. */
USTRUCT()
struct SAMPLECONTENT_API FSampleBuilding
{
	GENERATED_BODY()

	/** The name by which links and mResources refer to the building. */
	UPROPERTY()
	FName Name;

	/** The recipe that builds it. */
	UPROPERTY()
	TSubclassOf<UKRRecipe> Recipe;

	/** Ignored for an extractor on a node, which stands where the node is. */
	UPROPERTY()
	FVector Location = FVector::ZeroVector;

	/** The recipe that a manufacturer works on. */
	UPROPERTY()
	TSubclassOf<UKRRecipe> Makes;

	/** What a fuel plant burns until its belt delivers. */
	UPROPERTY()
	FItemAmount Fuel;
};

/** A belt, a lift, a pipeline or a wire; the recipe tells which. */
USTRUCT()
struct SAMPLECONTENT_API FSampleLink
{
	GENERATED_BODY()

	UPROPERTY()
	TSubclassOf<UKRRecipe> Recipe;

	/** The two ports, each written as "Building.Component". A building that has only one port of the right kind needs no component. */
	UPROPERTY()
	FString From;

	UPROPERTY()
	FString To;
};

/**
 * The site and the plan of a factory that a new session starts with. Content fills in the plan, and a map places it beside its resources.
 *
 * The plan is built only in a new session whose URL has the option "SampleFactory". From then on the buildings are saved like any that a player built.
 */
UCLASS( Abstract )
class SAMPLECONTENT_API ASampleFactory : public AActor
{
	GENERATED_BODY()

public:
	ASampleFactory();

	void BeginPlay() override;

	/** Builds the plan around the actor's location. Returns false after the first entry that cannot be built, which it logs. Server only. */
	bool Build() const;

	// The plan. Its locations are relative to the actor's, and all buildings face along X.
	UPROPERTY( EditDefaultsOnly, Category = "Plan" )
	TArray<FSampleFloor> mFloors;

	UPROPERTY( EditDefaultsOnly, Category = "Plan" )
	TArray<FSampleBuilding> mBuildings;

	UPROPERTY( EditDefaultsOnly, Category = "Plan" )
	TArray<FSampleLink> mLinks;

	/** The node or the water of each extractor, by the extractor's name. */
	UPROPERTY( EditInstanceOnly, Category = "Plan" )
	TMap<FName, TObjectPtr<AActor>> mResources;

private:
	void BuildForNewSession();
};
