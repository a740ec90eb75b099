/*
 * Builds a small factory for a gameplay test, watches it until everything has worked, and removes
 * the blueprint it saved. BuildFactory places machines, a store, a tank, a generator and two
 * blueprint copies around the test's site, and records each machine as idle. WatchFactory shortens
 * that list and passes the test when it is empty and both goods and fluid have arrived. The test
 * object holds all state shared between these steps, so DeleteBlueprint can find the descriptor
 * later.
 */
#include "GameplayTestEvents.h"

#include "Blueprints/KRBlueprintDescriptor.h"
#include "Blueprints/KRBlueprintSubsystem.h"
#include "Buildables/KRBuildableFactory.h"
#include "Buildables/KRBuildablePipeReservoir.h"
#include "Buildables/KRBuildableStorage.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "FactoryGameplayTest.h"
#include "Inventory/KRInventoryComponent.h"
#include "Misc/OutputDeviceNull.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "Progression/KRRecipe.h"
#include "Tests/KRBuildableSpawnStrategy_GeneratorFuel.h"
#include "Tests/KRBuildableSpawnStrategy_Manufacturer.h"
#include "Tests/KRTestBlueprintFunctionLibrary.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( FactoryGameplayTest )
#include UE_INLINE_GENERATED_CPP_BY_NAME( GameplayTestEvents )

using FTestLibrary = UKRTestBlueprintFunctionLibrary;

namespace
{
	const TCHAR* const TestBlueprintName = TEXT( "Gameplay Test" );

	// Returns the first connection with this direction, or null if the building has none.
	UKRFactoryConnectionComponent* FindPort( const AKRBuildable* building, EFactoryConnectionDirection direction )
	{
		for( UKRFactoryConnectionComponent* const Port : TInlineComponentArray<UKRFactoryConnectionComponent*>( building ) )
		{
			if( Port->GetDirection() == direction )
			{
				return Port;
			}
		}
		return nullptr;
	}

	/** Returns the first connection of this type, or null. */
	UKRPipeConnectionComponent* FindPipePort( const AKRBuildable* building, EPipeConnectionType type )
	{
		for( UKRPipeConnectionComponent* const Port : TInlineComponentArray<UKRPipeConnectionComponent*>( building ) )
		{
			if( Port->GetPipeConnectionType() == type )
			{
				return Port;
			}
		}
		return nullptr;
	}

	// The test becomes the outer of the strategy, which carries the recipe to each machine that is
	// spawned with it.
	UKRBuildableSpawnStrategy_Manufacturer* MakeMachineStrategy( UObject* outer, TSubclassOf<UKRRecipe> recipe )
	{
		UKRBuildableSpawnStrategy_Manufacturer* const Strategy = NewObject<UKRBuildableSpawnStrategy_Manufacturer>( outer );
		Strategy->mRecipe = recipe;
		return Strategy;
	}

	/** Saves a building as a blueprint that can be placed at once. Returns null if that fails. */
	UKRBlueprintDescriptor* SaveTestBlueprint( AKRBuildable* building )
	{
		AKRBlueprintSubsystem* const Blueprints = AKRBlueprintSubsystem::Get( building->GetWorld() );
		if( !Blueprints )
		{
			return nullptr;
		}
		FBlueprintRecord Record;
		Record.BlueprintName = TestBlueprintName;
		// Counts up until a name is free: if "Gameplay Test" is taken, it tries "Gameplay Test 2",
		// then "Gameplay Test 3".
		for( int32 Number = 2; Blueprints->FindBlueprintDescriptor( Record.BlueprintName ); ++Number )
		{
			// A blueprint of a player must not be overwritten, nor that of another run.
			Record.BlueprintName = FString::Printf( TEXT( "%s %d" ), TestBlueprintName, Number );
		}
		FBlueprintHeader Header;
		// Also fills the header, which the two calls below need, so nothing is registered if
		// writing fails.
		if( !Blueprints->WriteBlueprintToArchive( Record, building->GetActorTransform(), { building }, FIntVector( 1, 1, 1 ), Header ) )
		{
			return nullptr;
		}
		Blueprints->UpdateCachedHeader( Header );
		return Blueprints->CreateBlueprintDescriptor( Record, Header, false );
	}
}

void UGameplayTestEvents::BuildFactory( UFactoryGameplayTest* test )
{
	// Places are given relative to the test's site, so the whole factory can be moved by changing
	// that one point.
	const auto At = [ test ]( double x, double y, double z = 0.0 ) { return FTransform( test->mSite + FVector( x, y, z ) ); };
	TArray<AKRBuildable*> Buildings;

	UKRBuildableSpawnStrategy* const FloorStrategy = NewObject<UKRBuildableSpawnStrategy>( test );
	FloorStrategy->mBuiltWithRecipe = test->mFloorRecipe;
	FTestLibrary::SpawnUniformGridOfBuildables( test->mFloorClass, At( 0, 0, -50 ), 4, 4, test, Buildings, FloorStrategy, 0.f, 0.f );

	// The solid goods: a grid of machines, of which the last one fills a store.
	TArray<AKRBuildable*> Machines;
	FTestLibrary::SpawnUniformGridOfBuildables( test->mMachineClass, At( -600, 0 ), 2, 2, test, Machines, MakeMachineStrategy( test, test->mMachineRecipe ) );
	// The last machine is used below as the anchor of the store and the start of the belt, so an
	// empty grid ends the test here.
	if( Machines.IsEmpty() )
	{
		test->FinishTest( EKRGameplayTestResult::Failed );
		return;
	}
	// Measured from the last machine rather than from the site, so the store keeps its place
	// beside it whatever spacing the grid chose.
	const FTransform StorePlace( Machines.Last()->GetActorLocation() + FVector( 1200, 300, 0 ) );
	test->mStore = Cast<AKRBuildableStorage>( FTestLibrary::SpawnBuildableFromClass( test->mStoreClass, StorePlace, test, nullptr ) );
	FTestLibrary::SpawnSplineBuildable( test->mBeltClass, FindPort( Machines.Last(), EFactoryConnectionDirection::FCD_OUTPUT ),
		FindPort( test->mStore, EFactoryConnectionDirection::FCD_INPUT ), nullptr );

	// The fluid.
	Machines.Add(
		FTestLibrary::SpawnBuildableFromClass( test->mFluidMachineClass, At( -600, 1600 ), test, MakeMachineStrategy( test, test->mFluidMachineRecipe ) ) );
	test->mTank = Cast<AKRBuildablePipeReservoir>( FTestLibrary::SpawnBuildableFromClass( test->mTankClass, At( 800, 1600 ), test, nullptr ) );
	// The last machine is now the fluid machine added just above, no longer one of the grid. The
	// pipe has to be laid before the generator is added.
	FTestLibrary::SpawnSplineBuildable( test->mPipeClass, FindPipePort( Machines.Last(), EPipeConnectionType::PCT_PRODUCER ),
		FindPipePort( test->mTank, EPipeConnectionType::PCT_ANY ), nullptr );

	UKRBuildableSpawnStrategy_GeneratorFuel* const GeneratorStrategy = NewObject<UKRBuildableSpawnStrategy_GeneratorFuel>( test );
	GeneratorStrategy->mAutoSaturatedFuel = test->mFuel;
	Machines.Add( FTestLibrary::SpawnBuildableFromClass( test->mGeneratorClass, At( -600, -1600 ), test, GeneratorStrategy ) );

	// The blueprint: two copies of a bare machine, which are prepared like the first ones.
	if( AKRBuildable* const Model = FTestLibrary::SpawnBuildableFromClass( test->mMachineClass, At( 2000, -1600 ), test, nullptr ) )
	{
		// The model is not added to the machines, so WatchFactory does not wait for it to produce.
		test->mBlueprint = SaveTestBlueprint( Model );
	}
	const int32 NumBefore = Machines.Num();
	FTestLibrary::SpawnUniformGridOfBlueprints(
		test->mBlueprint, At( 1000, -1600 ), 1, 2, test, Machines, { MakeMachineStrategy( test, test->mMachineRecipe ) } );
	// One by two copies of a blueprint with a single machine must add exactly two: 4 from the
	// grid, the fluid machine and the generator make 6 before and 8 after.
	if( Machines.Num() != NumBefore + 2 )
	{
		test->AddError( FText::AsCultureInvariant( TEXT( "The blueprint was not placed" ) ) );
	}

	for( AKRBuildable* const Machine : Machines )
	{
		// Something that is not a factory, or was not spawned, is stored as null. WatchFactory
		// does not remove null entries, so a missing machine keeps the test from passing.
		test->mIdleMachines.Add( Cast<AKRBuildableFactory>( Machine ) );
	}
}

void UGameplayTestEvents::WatchFactory( UFactoryGameplayTest* test, float dt )
{
	// A machine leaves the list the first time it is seen producing and is not checked again, so
	// the machines need not all run at the same moment.
	test->mIdleMachines.RemoveAll( []( const AKRBuildableFactory* machine ) { return machine && machine->IsProducing(); } );
	// An empty list is not enough: the store and the tank must also exist and have received
	// something, which shows that the belt and the pipe work.
	if( test->mIdleMachines.IsEmpty() && test->mStore && !test->mStore->GetStorageInventory()->IsEmpty() && test->mTank
		&& test->mTank->GetFluidBox()->Content > 0.f )
	{
		test->FinishTest( EKRGameplayTestResult::Passed );
	}
}

void UGameplayTestEvents::DeleteBlueprint( UFactoryGameplayTest* test )
{
	if( AKRBlueprintSubsystem* const Blueprints = AKRBlueprintSubsystem::Get( test ) )
	{
		// Also frees the name, so that a later run need not move on to a higher number.
		Blueprints->DeleteBlueprintDescriptor( test->mBlueprint );
	}
	test->mBlueprint = nullptr;
}

void UGameplayTestEvents::ReportError( UKRGameplayTest* test )
{
	// By its name, as a script would call it, so that the report names the event.
	FOutputDeviceNull Output;
	// The quoted text and the two values after it are parsed as the function's arguments. The
	// final true allows the call even if the function is not marked as a console command.
	test->CallFunctionByNameWithArguments( TEXT( "AddError \"There is no factory here\" \"\" 0" ), Output, nullptr, true );
	test->FinishTest( EKRGameplayTestResult::Passed );
}
