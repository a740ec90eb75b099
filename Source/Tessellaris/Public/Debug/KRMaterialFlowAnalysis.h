#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "Templates/SharedPointer.h"
#include "Templates/SubclassOf.h"
#include "KRMaterialFlowAnalysis.generated.h"

class AKRRecipeManager;
class UKRItemDescriptor;
class UKRRecipe;

/** One item that goes into a node or comes out of it. Fluids are counted in thousandths of a cubic metre. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FMaterialFlowConnection
{
	GENERATED_BODY()

	UPROPERTY( BlueprintReadOnly, Category = "Material Flow" )
	TSubclassOf<UKRItemDescriptor> Descriptor;

	/** The items of one machine: in each cycle, and in each second. */
	UPROPERTY( BlueprintReadOnly, Category = "Material Flow" )
	int32 Count = 0;
	UPROPERTY( BlueprintReadOnly, Category = "Material Flow" )
	float Flow = 0.f;

	/** The items of all the node's machines in each cycle. */
	UPROPERTY( BlueprintReadOnly, Category = "Material Flow" )
	int32 TotalCount = 0;

	/** The items in each second: for an input what all the node's machines take, and for an output what the layers above demand. */
	UPROPERTY( BlueprintReadOnly, Category = "Material Flow" )
	float TotalFlow = 0.f;
};

/** The machines that run one recipe, or the source of one raw resource. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FMaterialFlowNode
{
	GENERATED_BODY()

	/** Null for a raw resource. */
	UPROPERTY( BlueprintReadOnly, Category = "Material Flow" )
	TSubclassOf<UKRRecipe> Recipe;

	/** 0 for a target recipe. A node lies deeper than every node that it supplies. */
	UPROPERTY( BlueprintReadOnly, Category = "Material Flow" )
	int32 Depth = INDEX_NONE;

	UPROPERTY( BlueprintReadOnly, Category = "Material Flow" )
	int32 ProducerCount = 0;

	UPROPERTY( BlueprintReadOnly, Category = "Material Flow" )
	TArray<FMaterialFlowConnection> Outputs;

	UPROPERTY( BlueprintReadOnly, Category = "Material Flow" )
	TArray<FMaterialFlowConnection> Inputs;
};

/** The layers of machines that lead from raw resources to the target recipes. Copies of a graph share its nodes. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FMaterialFlowGraph
{
	GENERATED_BODY()

	/** Returns the number of layers. */
	int32 GetDepth() const;
	/** Returns the nodes of one layer, or all nodes for -1. */
	TArray<TSharedPtr<FMaterialFlowNode>> GetNodes( int32 depth ) const;

	TSharedPtr<FMaterialFlowNode> CreateNodeFromRecipe( TSubclassOf<UKRRecipe> recipe, int32 depth );
	/** Appends a node without a recipe that gives one item a second. */
	TSharedPtr<FMaterialFlowNode> CreateNodeFromOutput( TSubclassOf<UKRItemDescriptor> item, int32 depth );

	/** Sorts the nodes by depth, and keeps the order within a layer. */
	void SortNodes();
	/** Works out the number of machines and the totals. The nodes must be sorted. Each producer of an item is sized for the whole demand. */
	void UpdateTotals();

private:
	TSharedPtr<FMaterialFlowNode> AddNode( int32 depth );

	TArray<TSharedPtr<FMaterialFlowNode>> mNodes;
};

/** Works out which machines are needed to make something, and writes reports about that for the console. */
UCLASS()
class TESSELLARIS_API UKRMaterialFlowAnalysisFunctionLibrary : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Walks the ingredients back through the available recipes. Logs why and returns an empty graph if that fails, as it does for a loop of recipes. */
	UFUNCTION( BlueprintCallable, Category = "Material Flow" )
	static FMaterialFlowGraph PerformMaterialFlowAnalysis( const TArray<TSubclassOf<UKRRecipe>>& recipes, AKRRecipeManager* recipeManager );
	static FMaterialFlowGraph PerformMaterialFlowAnalysis(
		const TArray<TSubclassOf<UKRRecipe>>& recipes, const TArray<TSubclassOf<UKRRecipe>>& availableRecipes );

	UFUNCTION( BlueprintPure, Category = "Material Flow" )
	static int32 GetGraphDepth( const FMaterialFlowGraph& graph ) { return graph.GetDepth(); }
	/** Returns copies of the nodes of one layer, or of all nodes for -1. */
	UFUNCTION( BlueprintPure, Category = "Material Flow" )
	static TArray<FMaterialFlowNode> GetGraphNodes( const FMaterialFlowGraph& graph, int32 depth );

	// The reports go to the log and to the first player's console, if there is a player. Names are display names; the manager must not be null.

	/** Draws the graph of the named recipes as text tables. */
	static void MaterialFlowAnalysisToLog( const TArray<FString>& recipeNames, AKRRecipeManager* recipeManager );
	/** Lists the available recipes that use the named item, and those that produce it. */
	static void MaterialLookupToLog( const FString& materialName, AKRRecipeManager* recipeManager );
};
