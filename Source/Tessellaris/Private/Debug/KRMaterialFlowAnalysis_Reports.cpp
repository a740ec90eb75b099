/*
 * Writes two plain text reports to the log and to the first player. One analyses the recipes with
 * the given names and draws the graph as boxes, one row of nodes per depth; the other lists the
 * recipes that use or make an item. Names are compared without regard to case. Both build a single
 * string and pass it to Finish, and both need a recipe manager that has a world.
 */
#include "Debug/KRMaterialFlowAnalysis.h"

#include "Engine/World.h"
#include "GameFramework/PlayerController.h"
#include "KRLogCategories.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRRecipeManager.h"

namespace MaterialFlowReport
{
	/** A layer is drawn in eleven rows: a border, five rows for the outputs, a border, three rows for the inputs, and a border. */
	constexpr int32 NumRows = 11;
	constexpr int32 MiddleBorderRow = 6;
	// Each cell is 13 characters wide, and the rows line up only while every cell keeps to that.
	constexpr const TCHAR* Border = TEXT( "+------------" );
	constexpr const TCHAR* EmptyCell = TEXT( "|            " );

	static FString Banner( const FString& title, int32 numSigns = 56 )
	{
		const FString Signs = FString::ChrN( numSigns, TEXT( '=' ) );
		return Signs + TEXT( " " ) + title + TEXT( " " ) + Signs + TEXT( "\n" );
	}

	static bool IsFluid( const FMaterialFlowConnection& connection )
	{
		const EResourceForm Form = UKRItemDescriptor::GetForm( connection.Descriptor );
		return Form == EResourceForm::RF_LIQUID || Form == EResourceForm::RF_GAS;
	}

	static FString CountCell( const FMaterialFlowConnection& connection )
	{
		// A count of 3000 prints as 3 m3, and the integer division drops anything below a whole
		// cubic metre.
		return IsFluid( connection ) ? FString::Printf( TEXT( "| %3i m3     " ), connection.Count / 1000 )
									 : FString::Printf( TEXT( "| %3i        " ), connection.Count );
	}

	static FString FlowCell( const FMaterialFlowConnection& connection, float flow )
	{
		// Flows are held per second and printed per minute: a fluid at 500 gives 500 / 1000 * 60 =
		// 30.0 m3/m, an item at 0.5 gives 30.0/m.
		return IsFluid( connection ) ? FString::Printf( TEXT( "| %5.1f m3/m " ), flow / 1000.f * 60.f )
									 : FString::Printf( TEXT( "| %5.1f/m    " ), flow * 60.f );
	}

	static FString NameCell( const FMaterialFlowConnection& connection )
	{
		// The format pads short names and cuts long ones to 10 characters, so the cell keeps its
		// width.
		return FString::Printf( TEXT( "| %-10.10s " ), *UKRItemDescriptor::GetItemName( connection.Descriptor ).ToString() );
	}

	/** Returns the top border and the five cells below it for one column of a node. */
	static TArray<FString> DrawOutput( const FMaterialFlowNode& node, int32 column )
	{
		// Column 0 carries the left edge of the box, so it keeps its bar even without an output;
		// later columns are left blank.
		const FString Blank = column == 0 ? FString( EmptyCell ) : FString::ChrN( 13, TEXT( ' ' ) );
		if( !node.Outputs.IsValidIndex( column ) )
		{
			return { column == 0 ? FString( Border ) : FString::ChrN( 13, TEXT( '-' ) ), Blank, Blank, Blank, Blank, Blank };
		}
		const FMaterialFlowConnection& Output = node.Outputs[ column ];
		// A node without a recipe stands for a raw resource. Its own flow is just a nominal 1 per
		// second, so the total demand is shown.
		if( !node.Recipe )
		{
			return { Border, FlowCell( Output, Output.TotalFlow ), NameCell( Output ), EmptyCell, EmptyCell, EmptyCell };
		}
		// Counts and flows are for a single producer, and the X cell gives the number of
		// producers, once per node.
		return { Border, CountCell( Output ), FString::Printf( TEXT( "| %4.1fs      " ), UKRRecipe::GetManufacturingDuration( node.Recipe ) ),
			FlowCell( Output, Output.Flow ), NameCell( Output ),
			column == 0 ? FString::Printf( TEXT( "| %3iX       " ), node.ProducerCount ) : FString( EmptyCell ) };
	}

	/** Returns the three cells below the middle border, and the bottom border, for one column of a node. */
	static TArray<FString> DrawInput( const FMaterialFlowNode& node, int32 column )
	{
		if( node.Inputs.IsValidIndex( column ) )
		{
			const FMaterialFlowConnection& Input = node.Inputs[ column ];
			return { CountCell( Input ), FlowCell( Input, Input.Flow ), NameCell( Input ), Border };
		}
		const FString Blank = column == 0 ? FString( EmptyCell ) : FString::ChrN( 13, TEXT( ' ' ) );
		return { Blank, Blank, Blank, column == 0 ? FString( Border ) : FString::ChrN( 13, TEXT( '-' ) ) };
	}

	static FString DrawLayer( const FMaterialFlowGraph& graph, int32 depth )
	{
		FString Rows[ NumRows ];
		for( const TSharedPtr<FMaterialFlowNode>& Node : graph.GetNodes( depth ) )
		{
			// A recipe with 1 output and 3 inputs takes 3 columns; the Draw functions fill the
			// places where one side has nothing.
			for( int32 Column = 0; Column < FMath::Max( Node->Outputs.Num(), Node->Inputs.Num() ); ++Column )
			{
				// The cells have to add up to NumRows: 6 from DrawOutput, 1 border and 4 from
				// DrawInput make 11.
				TArray<FString> Cells = DrawOutput( *Node, Column );
				Cells.Add( Border );
				Cells.Append( DrawInput( *Node, Column ) );
				for( int32 Row = 0; Row < NumRows; ++Row )
				{
					Rows[ Row ] += Cells[ Row ];
				}
			}
			for( int32 Row = 0; Row < NumRows; ++Row )
			{
				Rows[ Row ] += Row == 0 || Row == MiddleBorderRow || Row == NumRows - 1 ? TEXT( "+   " ) : TEXT( "|   " );
			}
		}

		// DEPTH with a two-character number has 8 characters, two fewer than MFA RESULT, so one
		// more sign on each side gives both banners 124 characters.
		FString Text = Banner( FString::Printf( TEXT( "DEPTH %2i" ), depth ), 57 );
		for( const FString& Row : Rows )
		{
			Text += Row + TEXT( "\n" );
		}
		return Text;
	}

	static FString ListRecipes( const TCHAR* title, const TArray<TSubclassOf<UKRRecipe>>& recipes )
	{
		FString Text = Banner( title );
		for( const TSubclassOf<UKRRecipe>& Recipe : recipes )
		{
			Text += UKRRecipe::GetRecipeName( Recipe ).ToString() + TEXT( "\n" );
		}
		return Text;
	}

	static TSubclassOf<UKRItemDescriptor> FindItemByName( const FString& name, const TArray<TSubclassOf<UKRRecipe>>& recipes )
	{
		for( const TSubclassOf<UKRRecipe>& Recipe : recipes )
		{
			TArray<FItemAmount> Items = UKRRecipe::GetProducts( Recipe );
			// Ingredients are searched too, because a raw resource may be the product of no
			// recipe.
			Items.Append( UKRRecipe::GetIngredients( Recipe ) );
			for( const FItemAmount& Item : Items )
			{
				if( UKRItemDescriptor::GetItemName( Item.ItemClass ).ToString().Equals( name, ESearchCase::IgnoreCase ) )
				{
					return Item.ItemClass;
				}
			}
		}
		return nullptr;
	}

	/** Adds the closing line, and sends the report to the log and to the first player. */
	static void Finish( FString text, const UWorld& world )
	{
		text += FString::ChrN( 110, TEXT( '=' ) ) + TEXT( "\n" );
		TArray<FString> Lines;
		// The log gets one entry per line, while the player gets the whole text in one message.
		text.ParseIntoArrayLines( Lines );
		for( const FString& Line : Lines )
		{
			UE_LOG( LogGame, Log, TEXT( "%s" ), *Line );
		}
		if( APlayerController* const Controller = world.GetFirstPlayerController() )
		{
			Controller->ClientMessage( text );
		}
	}
}

void UKRMaterialFlowAnalysisFunctionLibrary::MaterialFlowAnalysisToLog( const TArray<FString>& recipeNames, AKRRecipeManager* recipeManager )
{
	TArray<TSubclassOf<UKRRecipe>> Available;
	recipeManager->GetAllAvailableRecipes( Available );

	FString Text = MaterialFlowReport::Banner( TEXT( "MFA RESULT" ) );
	TArray<TSubclassOf<UKRRecipe>> Recipes;
	for( const FString& Name : recipeNames )
	{
		const auto HasName = [ &Name ]( TSubclassOf<UKRRecipe> recipe )
		{ return UKRRecipe::GetRecipeName( recipe ).ToString().Equals( Name, ESearchCase::IgnoreCase ); };
		if( const TSubclassOf<UKRRecipe>* const Recipe = Available.FindByPredicate( HasName ) )
		{
			Recipes.Add( *Recipe );
		}
		else
		{
			// An unknown name is noted in the report, and the other recipes are still analysed.
			Text += FString::Printf( TEXT( "No recipe named '%s' could be found.\n" ), *Name );
		}
	}

	if( !Recipes.IsEmpty() )
	{
		const FMaterialFlowGraph Graph = PerformMaterialFlowAnalysis( Recipes, Available );
		Text += FString::Printf( TEXT( "RECIPE%s:" ), Recipes.Num() > 1 ? TEXT( "S" ) : TEXT( "" ) );
		for( const TSubclassOf<UKRRecipe>& Recipe : Recipes )
		{
			Text += FString::Printf( TEXT( "   '%s'" ), *UKRRecipe::GetRecipeName( Recipe ).ToString() );
		}
		Text += TEXT( "\n" );
		// After a failed analysis the graph is empty and its depth 0, so no layer follows the
		// recipe names.
		for( int32 Depth = 0; Depth < Graph.GetDepth(); ++Depth )
		{
			Text += MaterialFlowReport::DrawLayer( Graph, Depth );
		}
	}
	MaterialFlowReport::Finish( MoveTemp( Text ), *recipeManager->GetWorld() );
}

void UKRMaterialFlowAnalysisFunctionLibrary::MaterialLookupToLog( const FString& materialName, AKRRecipeManager* recipeManager )
{
	TArray<TSubclassOf<UKRRecipe>> Available;
	recipeManager->GetAllAvailableRecipes( Available );

	FString Text = MaterialFlowReport::Banner( TEXT( "MATERIAL LOOKUP" ) );
	// The item is looked up in the available recipes only, so an item that none of them mentions
	// counts as unknown.
	if( const TSubclassOf<UKRItemDescriptor> Item = MaterialFlowReport::FindItemByName( materialName, Available ) )
	{
		Text += MaterialFlowReport::ListRecipes( TEXT( "USED BY" ), recipeManager->FindRecipesByIngredient( Item, true, true ) );
		Text += MaterialFlowReport::ListRecipes( TEXT( "PRODUCED BY" ), recipeManager->FindRecipesByProduct( Item, true, true ) );
	}
	else
	{
		Text += FString::Printf( TEXT( "No item named '%s' could be found in the available recipes.\n" ), *materialName );
	}
	MaterialFlowReport::Finish( MoveTemp( Text ), *recipeManager->GetWorld() );
}
