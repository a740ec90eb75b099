#pragma once

#include "Buildables/KRBuildableSplitterSmart.h"
#include "GameFramework/Actor.h"
#include "Inventory/ItemAmount.h"
#include "SampleFactory.generated.h"

class UKRItemDescriptor;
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

	/** The direction in which it faces, in degrees from X. */
	UPROPERTY()
	double Yaw = 0.0;

	/** The recipe that a manufacturer works on. */
	UPROPERTY()
	TSubclassOf<UKRRecipe> Makes;

	/** What a fuel plant burns, or a truck or drone station hands out, until its belt delivers. */
	UPROPERTY()
	FItemAmount Fuel;

	/** Whether a truck station unloads its trucks and does not load them. */
	UPROPERTY()
	bool Unloads = false;

	/** By what a sorter sends its items on. */
	UPROPERTY()
	TArray<FSplitterSortRule> SortRules;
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

/** A train station and the platforms behind it. Links name the platforms by the station's name and their number: "TinYard1" is next to the station. */
USTRUCT()
struct SAMPLECONTENT_API FSampleStation
{
	GENERATED_BODY()

	UPROPERTY()
	FName Name;

	/** The name that players see. */
	UPROPERTY()
	FText Title;

	UPROPERTY()
	TSubclassOf<UKRRecipe> Recipe;

	UPROPERTY()
	TArray<TSubclassOf<UKRRecipe>> Platforms;

	/** Whether the platforms unload wagons and do not load them. */
	UPROPERTY()
	bool Unloads = false;

	UPROPERTY()
	FVector Location = FVector::ZeroVector;

	/** The direction in which trains leave, in degrees from X. */
	UPROPERTY()
	double Yaw = 0.0;

	/** The signal that trains pass before the row of platforms. */
	UPROPERTY()
	TSubclassOf<UKRRecipe> Signal;
};

/** A stretch of railroad line. */
USTRUCT()
struct SAMPLECONTENT_API FSampleTrack
{
	GENERATED_BODY()

	/** Needed only if another stretch goes on from here. */
	UPROPERTY()
	FName Name;

	/** The station that trains leave onto the line, or the stretch before this one. */
	UPROPERTY()
	FString From;

	/** The station where the line arrives. Without one, it ends at the last corner. */
	UPROPERTY()
	FString To;

	/** The line turns at each corner in a wide curve. */
	UPROPERTY()
	TArray<FVector> Corners;

	/** The signal that trains pass at the start of the line. */
	UPROPERTY()
	TSubclassOf<UKRRecipe> Signal;
};

/** A train that drives by itself. */
USTRUCT()
struct SAMPLECONTENT_API FSampleTrain
{
	GENERATED_BODY()

	/** The name that players see. */
	UPROPERTY()
	FText Title;

	/** The recipes of its vehicles. The engine comes first. */
	UPROPERTY()
	TArray<TSubclassOf<UKRRecipe>> Vehicles;

	/** The time table. The train starts at the last of these stations. */
	UPROPERTY()
	TArray<FString> Stops;
};

/** A truck that drives a recorded loop. */
USTRUCT()
struct SAMPLECONTENT_API FSampleTruck
{
	GENERATED_BODY()

	UPROPERTY()
	TSubclassOf<UKRRecipe> Recipe;

	/** Fills its first tank. */
	UPROPERTY()
	TSubclassOf<UKRItemDescriptor> Fuel;

	/** In km/h. */
	UPROPERTY()
	int32 Speed = 40;

	/** The truck starts at the first corner, which lies on a straight stretch, and comes back to it. It stops at the stations on its way. */
	UPROPERTY()
	TArray<FVector> Corners;
};

/** A drone that flies from its home to another station and back. */
USTRUCT()
struct SAMPLECONTENT_API FSampleDrone
{
	GENERATED_BODY()

	UPROPERTY()
	TSubclassOf<UKRRecipe> Recipe;

	UPROPERTY()
	FString Home;

	UPROPERTY()
	FString Destination;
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

	// The plan. Its locations are relative to the actor's.
	UPROPERTY( EditDefaultsOnly, Category = "Plan" )
	TArray<FSampleFloor> mFloors;

	UPROPERTY( EditDefaultsOnly, Category = "Plan" )
	TArray<FSampleBuilding> mBuildings;

	UPROPERTY( EditDefaultsOnly, Category = "Plan" )
	TArray<FSampleLink> mLinks;

	/** The recipe of all tracks. */
	UPROPERTY( EditDefaultsOnly, Category = "Plan" )
	TSubclassOf<UKRRecipe> mTrackRecipe;

	UPROPERTY( EditDefaultsOnly, Category = "Plan" )
	TArray<FSampleStation> mStations;

	UPROPERTY( EditDefaultsOnly, Category = "Plan" )
	TArray<FSampleTrack> mTracks;

	UPROPERTY( EditDefaultsOnly, Category = "Plan" )
	TArray<FSampleTrain> mTrains;

	UPROPERTY( EditDefaultsOnly, Category = "Plan" )
	TArray<FSampleTruck> mTrucks;

	UPROPERTY( EditDefaultsOnly, Category = "Plan" )
	TArray<FSampleDrone> mDrones;

	/** The node or the water of each extractor, by the extractor's name. */
	UPROPERTY( EditInstanceOnly, Category = "Plan" )
	TMap<FName, TObjectPtr<AActor>> mResources;

private:
	void BuildForNewSession();
};
