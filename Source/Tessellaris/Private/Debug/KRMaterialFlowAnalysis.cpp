/*
 * Works out which recipes and raw resources are needed for some target recipes, and how many
 * producers each step takes. PerformMaterialFlowAnalysis puts a node for each target at depth 0,
 * and the walk adds suppliers for the inputs in deeper layers. The nodes are then sorted by depth,
 * and UpdateTotals carries the demand from the targets down in one pass. If the recipes form a
 * loop, the result is an empty graph.
 */
#include "Debug/KRMaterialFlowAnalysis.h"

#include "KRLogCategories.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRRecipeManager.h"
#include "Resources/KRResourceDescriptor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRMaterialFlowAnalysis )

namespace
{
	/** Each pass around a loop of recipes pushes its nodes deeper, so only a loop reaches this depth. */
	constexpr int32 MaxMaterialFlowDepth = 99;

	// Turns amounts per cycle into flow per second: 2 items in 4 s give 0.5. The duration must be
	// above 0, and FindRecipeFor picks only such recipes.
	TArray<FMaterialFlowConnection> MakeFlowConnections( const TArray<FItemAmount>& amounts, float duration )
	{
		TArray<FMaterialFlowConnection> Connections;
		for( const FItemAmount& Amount : amounts )
		{
			FMaterialFlowConnection& Connection = Connections.AddDefaulted_GetRef();
			Connection.Descriptor = Amount.ItemClass;
			Connection.Count = Amount.Amount;
			Connection.Flow = Amount.Amount / duration;
		}
		return Connections;
	}

	/** Converts to int32, and gives the largest value for one that is too large or not a number. */
	int32 SaturateFlowCount( double value ) { return value < MAX_int32 ? static_cast<int32>( FMath::Max( value, 0.0 ) ) : MAX_int32; }

	/** Builds the nodes of a graph, from the target recipes down to the raw resources. */
	class FMaterialFlowWalk
	{
	public:
		FMaterialFlowWalk( FMaterialFlowGraph& graph, const TArray<TSubclassOf<UKRRecipe>>& availableRecipes )
			: mGraph( graph )
			, mAvailableRecipes( availableRecipes )
		{}

		/** Queues a new node, and makes it the supplier of its first output. */
		void Add( const TSharedPtr<FMaterialFlowNode>& node )
		{
			if( !node->Outputs.IsEmpty() )
			{
				mSuppliers.Add( node->Outputs[ 0 ].Descriptor, node );
			}
			mOpenNodes.Push( node );
		}

		/** Finds a supplier for every input. Returns false if the recipes form a loop. */
		bool Run()
		{
			while( !mOpenNodes.IsEmpty() )
			{
				const TSharedPtr<FMaterialFlowNode> Node = mOpenNodes.Pop();
				// Read before the loop, because a recipe that needs its own product makes Supply
				// raise the depth of this very node.
				const int32 Depth = Node->Depth;
				// Two recipes that feed each other reach depths 0, 1, 2 and so on in turn until
				// one stands at 99. A node without a recipe has no inputs and ends its branch, so
				// it is exempt.
				if( Node->Recipe && Depth >= MaxMaterialFlowDepth )
				{
					return false;
				}
				for( const FMaterialFlowConnection& Input : Node->Inputs )
				{
					Supply( Input.Descriptor, Depth + 1 );
				}
			}
			return true;
		}

	private:
		// Tries a known supplier first, then a raw resource, then a recipe, so a raw resource ends
		// the walk even if some recipe also produces it. Finding nothing is no error: the item
		// just stays an input without a node.
		void Supply( UClass* item, int32 depth )
		{
			if( const TSharedPtr<FMaterialFlowNode> Supplier = mSuppliers.FindRef( item ) )
			{
				if( Supplier->Depth < depth )
				{
					// A supplier must lie below all its consumers. One at depth 1 that is now
					// needed at depth 3 moves there and is queued again, so that its own suppliers
					// move down as well.
					Supplier->Depth = depth;
					mOpenNodes.Push( Supplier );
				}
			}
			else if( item && item->IsChildOf( UKRResourceDescriptor::StaticClass() ) )
			{
				Add( mGraph.CreateNodeFromOutput( item, depth ) );
			}
			else if( const TSubclassOf<UKRRecipe>* const Recipe = FindRecipeFor( item ) )
			{
				Add( mGraph.CreateNodeFromRecipe( *Recipe, depth ) );
			}
		}

		const TSubclassOf<UKRRecipe>* FindRecipeFor( const UClass* item ) const
		{
			// The first recipe in the list that makes the item wins, at whatever place the item
			// stands among its products.
			return mAvailableRecipes.FindByPredicate(
				[ item ]( TSubclassOf<UKRRecipe> recipe )
				{
					const UKRRecipe* const Recipe = recipe.GetDefaultObject();
					return Recipe && Recipe->GetManufacturingDuration() > 0.f
						&& Recipe->GetProducts().ContainsByPredicate( [ item ]( const FItemAmount& product ) { return product.ItemClass.Get() == item; } );
				} );
		}

		FMaterialFlowGraph& mGraph;
		const TArray<TSubclassOf<UKRRecipe>>& mAvailableRecipes;
		TMap<UClass*, TSharedPtr<FMaterialFlowNode>> mSuppliers;
		TArray<TSharedPtr<FMaterialFlowNode>> mOpenNodes;
	};
}

// ---------------------------------------------------------------------------------------------------------------------
// The graph

int32 FMaterialFlowGraph::GetDepth() const
{
	int32 Depth = 0;
	for( const TSharedPtr<FMaterialFlowNode>& Node : mNodes )
	{
		Depth = FMath::Max( Depth, Node->Depth + 1 );
	}
	return Depth;
}

TArray<TSharedPtr<FMaterialFlowNode>> FMaterialFlowGraph::GetNodes( int32 depth ) const
{
	return mNodes.FilterByPredicate( [ depth ]( const TSharedPtr<FMaterialFlowNode>& node ) { return depth == INDEX_NONE || node->Depth == depth; } );
}

TSharedPtr<FMaterialFlowNode> FMaterialFlowGraph::AddNode( int32 depth )
{
	mNodes.Add( MakeShared<FMaterialFlowNode>() );
	mNodes.Last()->Depth = depth;
	return mNodes.Last();
}

TSharedPtr<FMaterialFlowNode> FMaterialFlowGraph::CreateNodeFromRecipe( TSubclassOf<UKRRecipe> recipe, int32 depth )
{
	const TSharedPtr<FMaterialFlowNode> Node = AddNode( depth );
	Node->Recipe = recipe;
	if( recipe )
	{
		const float Duration = UKRRecipe::GetManufacturingDuration( recipe );
		Node->Outputs = MakeFlowConnections( UKRRecipe::GetProducts( recipe ), Duration );
		Node->Inputs = MakeFlowConnections( UKRRecipe::GetIngredients( recipe ), Duration );
	}
	return Node;
}

TSharedPtr<FMaterialFlowNode> FMaterialFlowGraph::CreateNodeFromOutput( TSubclassOf<UKRItemDescriptor> item, int32 depth )
{
	const TSharedPtr<FMaterialFlowNode> Node = AddNode( depth );
	if( item )
	{
		// One item per second is a nominal rate, so the producer count becomes the demand rounded
		// up: 2.5 per second gives 3.
		Node->Outputs = MakeFlowConnections( { FItemAmount( item, 1 ) }, 1.f );
	}
	return Node;
}

void FMaterialFlowGraph::SortNodes()
{
	mNodes.StableSort( []( const TSharedPtr<FMaterialFlowNode>& a, const TSharedPtr<FMaterialFlowNode>& b ) { return a->Depth < b->Depth; } );
}

// Expects nodes sorted by depth, so that the demand of all consumers is summed before their
// supplier is reached. For an output of 0.5 per second and a demand of 1.2, 1.2 / 0.5 = 2.4 gives
// 3 producers, and an input of 0.5 each then demands 1.5.
void FMaterialFlowGraph::UpdateTotals()
{
	TMap<UClass*, float> Demand;
	for( const TSharedPtr<FMaterialFlowNode>& Node : mNodes )
	{
		for( FMaterialFlowConnection& Output : Node->Outputs )
		{
			const float* const Demanded = Demand.Find( Output.Descriptor );
			Output.TotalFlow = Demanded ? *Demanded : Output.Flow;
			// The output that needs the most producers decides. Without demand, as for a final
			// product, one producer is enough.
			Node->ProducerCount = FMath::Max( Node->ProducerCount, Demanded ? SaturateFlowCount( FMath::CeilToFloat( *Demanded / Output.Flow ) ) : 1 );
		}
		// A loop of its own, because ProducerCount is final only after all outputs have been
		// looked at.
		for( FMaterialFlowConnection& Output : Node->Outputs )
		{
			// The product is taken in double, because it can exceed the range of int32.
			Output.TotalCount = SaturateFlowCount( double( Output.Count ) * Node->ProducerCount );
		}
		for( FMaterialFlowConnection& Input : Node->Inputs )
		{
			Input.TotalCount = SaturateFlowCount( double( Input.Count ) * Node->ProducerCount );
			Input.TotalFlow = Node->ProducerCount * Input.Flow;
			Demand.FindOrAdd( Input.Descriptor ) += Input.TotalFlow;
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The analysis

FMaterialFlowGraph UKRMaterialFlowAnalysisFunctionLibrary::PerformMaterialFlowAnalysis(
	const TArray<TSubclassOf<UKRRecipe>>& recipes, AKRRecipeManager* recipeManager )
{
	if( !recipeManager )
	{
		UE_LOG( LogGame, Warning, TEXT( "PerformMaterialFlowAnalysis, no recipe manager given." ) );
		return {};
	}
	TArray<TSubclassOf<UKRRecipe>> Available;
	recipeManager->GetAllAvailableRecipes( Available );
	return PerformMaterialFlowAnalysis( recipes, Available );
}

FMaterialFlowGraph UKRMaterialFlowAnalysisFunctionLibrary::PerformMaterialFlowAnalysis(
	const TArray<TSubclassOf<UKRRecipe>>& recipes, const TArray<TSubclassOf<UKRRecipe>>& availableRecipes )
{
	if( recipes.IsEmpty() )
	{
		UE_LOG( LogGame, Warning, TEXT( "PerformMaterialFlowAnalysis, no recipes given." ) );
		return {};
	}
	if( availableRecipes.IsEmpty() )
	{
		UE_LOG( LogGame, Warning, TEXT( "PerformMaterialFlowAnalysis, no available recipes given." ) );
		return {};
	}

	FMaterialFlowGraph Graph;
	FMaterialFlowWalk Walk( Graph, availableRecipes );
	for( const TSubclassOf<UKRRecipe>& Recipe : recipes )
	{
		// All targets are added before Run, so one target can supply another instead of getting a
		// second node.
		Walk.Add( Graph.CreateNodeFromRecipe( Recipe, 0 ) );
	}
	if( !Walk.Run() )
	{
		UE_LOG( LogGame, Warning, TEXT( "PerformMaterialFlowAnalysis: Failed, flow graph possibly contain cycles." ) );
		return {};
	}
	Graph.SortNodes();
	Graph.UpdateTotals();
	return Graph;
}

TArray<FMaterialFlowNode> UKRMaterialFlowAnalysisFunctionLibrary::GetGraphNodes( const FMaterialFlowGraph& graph, int32 depth )
{
	TArray<FMaterialFlowNode> Nodes;
	for( const TSharedPtr<FMaterialFlowNode>& Node : graph.GetNodes( depth ) )
	{
		Nodes.Add( *Node );
	}
	return Nodes;
}
