/*
 * Counts what stands in a world and turns the numbers into a text report. GetFactoryStats goes
 * over the buildings and then the vehicles, adds their counts, lengths, costs and stock to the
 * caller's struct, and sorts the lists at the end. ToString only formats: it prints the maps and
 * arrays in the order it finds them, so the sorting has to come first.
 */
#include "Debug/KRFactoryStats.h"

#include "Buildables/KRBuildableConveyorBelt.h"
#include "Buildables/KRBuildableConveyorLift.h"
#include "Buildables/KRBuildablePipeHyper.h"
#include "Buildables/KRBuildablePipeline.h"
#include "Buildables/KRBuildableRailroadTrack.h"
#include "Buildables/KRBuildableWire.h"
#include "EngineUtils.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Inventory/KRInventoryLibrary.h"
#include "Resources/KRItemDescriptor.h"
#include "WheeledVehicles/KRVehicle.h"
#include "World/KRFoliageRemovalSubsystem.h"

namespace FactoryStats
{
	constexpr const TCHAR* Rule = TEXT( "-------------------------------------------------------------------\n" );
	constexpr const TCHAR* EmptyList = TEXT( "  -\n" );

	// The first cast that fits takes the building, so its length counts once; a building of
	// another kind adds nothing.
	static void AddLength( const AKRBuildable* building, FFactoryStats& stats )
	{
		if( const AKRBuildableConveyorBelt* const Belt = Cast<AKRBuildableConveyorBelt>( building ) )
		{
			stats.ConveyorLength += Belt->GetLength();
		}
		else if( const AKRBuildableConveyorLift* const Lift = Cast<AKRBuildableConveyorLift>( building ) )
		{
			// Z counts by its size alone: a lift with Z = -400 adds 400 and does not shorten the
			// sum.
			stats.ConveyorLiftLength += FMath::Abs( Lift->GetTopTransform().GetLocation().Z );
		}
		else if( const AKRBuildablePipeline* const Pipeline = Cast<AKRBuildablePipeline>( building ) )
		{
			stats.PipelineLength += Pipeline->GetLength();
		}
		else if( const AKRBuildablePipeHyper* const Tube = Cast<AKRBuildablePipeHyper>( building ) )
		{
			stats.HyperTubeLength += Tube->GetLength();
		}
		else if( const AKRBuildableWire* const Wire = Cast<AKRBuildableWire>( building ) )
		{
			stats.WireLength += Wire->GetLength();
		}
		else if( const AKRBuildableRailroadTrack* const Track = Cast<AKRBuildableRailroadTrack>( building ) )
		{
			stats.RailroadLength += Track->GetLength();
		}
	}

	static void ConsolidateAndSort( TArray<FItemAmount>& amounts )
	{
		// Each building adds to the same array, so an item can occur many times. Merging comes
		// before the sort, because split amounts of 30 and 40 would rank below a single 50.
		UKRInventoryLibrary::ConsolidateItemsAmount( amounts );
		amounts.StableSort( []( const FItemAmount& a, const FItemAmount& b ) { return a.Amount > b.Amount; } );
	}

	/** Returns one line of a list. Something without a display name is shown by the name of the fallback object. */
	static FString MakeLine( int32 number, const FText& displayName, const UObject* fallback )
	{
		const FString Name = displayName.IsEmpty() ? FString::Printf( TEXT( "<%s>" ), *GetNameSafe( fallback ) ) : displayName.ToString();
		return FString::Printf( TEXT( "  %i %s\n" ), number, *Name );
	}

	template<class ActorType> static FString ListCounts( const TMap<TSubclassOf<ActorType>, int32>& counts )
	{
		FString Text;
		for( const TPair<TSubclassOf<ActorType>, int32>& Count : counts )
		{
			// The display name is read from the class default object. If it is empty, the line
			// shows the default object's own name, which starts with Default__.
			const ActorType* const Defaults = Count.Key.GetDefaultObject();
			Text += MakeLine( Count.Value, Defaults->mDisplayName, Defaults );
		}
		return counts.IsEmpty() ? FString( EmptyList ) : Text;
	}

	static FString ListAmounts( const TArray<FItemAmount>& amounts )
	{
		FString Text;
		for( const FItemAmount& Item : amounts )
		{
			Text += MakeLine( Item.Amount, UKRItemDescriptor::GetItemName( Item.ItemClass ), Item.ItemClass.Get() );
		}
		return amounts.IsEmpty() ? FString( EmptyList ) : Text;
	}
}

TArray<AKRBuildable*> FFactoryStatHelpers::GetBuildings( UWorld* world )
{
	const AKRBuildableSubsystem* const Subsystem = AKRBuildableSubsystem::Get( world );
	if( !Subsystem )
	{
		return {};
	}
	// IsValid drops null entries and buildings that are being destroyed.
	return Subsystem->GetAllBuildables().FilterByPredicate( []( const AKRBuildable* building ) { return IsValid( building ); } );
}

// Adds to whatever out_stats holds, so a second call with the same struct turns 10 buildings into
// 20. Only the foliage number is replaced.
void FFactoryStatHelpers::GetFactoryStats( UWorld* world, FFactoryStats& out_stats )
{
	for( const AKRBuildable* const Building : GetBuildings( world ) )
	{
		++out_stats.NumBuildables;
		// FindOrAdd starts a new class at 0. The exact class is the key, so a subclass gets a line
		// of its own.
		++out_stats.BuildableCounts.FindOrAdd( Building->GetClass() );
		FactoryStats::AddLength( Building, out_stats );
		Building->Stat_Cost( out_stats.SpentOnBuilding );
		Building->Stat_StockInventory( out_stats.StockInventory );
	}
	for( TActorIterator<AKRVehicle> Vehicle( world ); Vehicle; ++Vehicle )
	{
		++out_stats.NumVehicles;
		++out_stats.VehicleCounts.FindOrAdd( Vehicle->GetClass() );
		// Vehicles share the cost and stock lists with the buildings, so the report does not tell
		// the two apart there.
		Vehicle->Stat_Cost( out_stats.SpentOnBuilding );
		Vehicle->Stat_StockInventory( out_stats.StockInventory );
	}
	if( const AKRFoliageRemovalSubsystem* const Foliage = AKRFoliageRemovalSubsystem::Get( world ) )
	{
		out_stats.NumRemovedFoliage = Foliage->Stat_NumRemovedInstances();
	}

	// ValueSort puts the highest count first. A map keeps this order only until entries are added
	// or removed, so it comes after all counting.
	out_stats.BuildableCounts.ValueSort( TGreater<int32>() );
	out_stats.VehicleCounts.ValueSort( TGreater<int32>() );
	FactoryStats::ConsolidateAndSort( out_stats.SpentOnBuilding );
	FactoryStats::ConsolidateAndSort( out_stats.StockInventory );
}

FString FFactoryStats::ToString() const
{
	using namespace FactoryStats;
	// One Unreal unit is a centimetre: a length of 12345 prints as 123 m, because %.0f rounds to
	// whole metres.
	constexpr double UnitsPerMetre = 100.0;

	FString Text = TEXT( "========================== Factory Stats ==========================\n" );
	Text += FString::Printf( TEXT( "Buildables Built: %i\n" ), NumBuildables ) + ListCounts( BuildableCounts ) + Rule;
	Text += FString::Printf( TEXT( "Vehicles Built: %i\n" ), NumVehicles ) + ListCounts( VehicleCounts ) + Rule;
	Text += FString::Printf( TEXT( "Conveyors Built: %.0f m\n" ), ConveyorLength / UnitsPerMetre );
	Text += FString::Printf( TEXT( "Conveyors Lifts Built: %.0f m\n" ), ConveyorLiftLength / UnitsPerMetre );
	Text += FString::Printf( TEXT( "Pipelines Built: %.0f m\n" ), PipelineLength / UnitsPerMetre );
	Text += FString::Printf( TEXT( "Railroads Built: %.0f m\n" ), RailroadLength / UnitsPerMetre );
	Text += FString::Printf( TEXT( "Wires Connected: %.0f m\n" ), WireLength / UnitsPerMetre );
	Text += FString::Printf( TEXT( "HyperTubes Built: %.0f m\n" ), HyperTubeLength / UnitsPerMetre ) + Rule;
	Text += TEXT( "Spent On Building:\n" ) + ListAmounts( SpentOnBuilding ) + Rule;
	Text += TEXT( "Stock Inventory:\n" ) + ListAmounts( StockInventory ) + Rule;
	Text += FString::Printf( TEXT( "Picked up plants and trees: %i\n" ), NumRemovedFoliage );
	return Text + TEXT( "===================================================================\n" );
}
