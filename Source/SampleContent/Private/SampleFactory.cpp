/*
 * Builds a whole factory from the plan entries of an actor. In a new session that asks for it,
 * BeginPlay schedules the work for the next tick, and Build hands the entries to an FPlanBuilder
 * in an order in which later kinds can refer to earlier ones by name. The builder checks entries,
 * has SampleConstruction or SampleTransport create them, and records buildings and track ends in
 * two maps. The first entry that fails is logged and stops the rest, while what is already built
 * stays.
 */
#include "SampleFactory.h"

#include "Algo/AllOf.h"
#include "Buildables/KRBuildableConveyorBelt.h"
#include "Buildables/KRBuildableConveyorLift.h"
#include "Buildables/KRBuildableDockingStation.h"
#include "Buildables/KRBuildableDroneStation.h"
#include "Buildables/KRBuildableGeneratorFuel.h"
#include "Buildables/KRBuildableManufacturer.h"
#include "Buildables/KRBuildablePipeline.h"
#include "Buildables/KRBuildableRailroadStation.h"
#include "Buildables/KRBuildableRailroadTrack.h"
#include "Buildables/KRBuildableResourceExtractorBase.h"
#include "Buildables/KRBuildableTrainPlatformCargo.h"
#include "Buildables/KRBuildableWire.h"
#include "Components/SceneComponent.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Engine/World.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRGameMode.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "Power/KRCircuitConnectionComponent.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRRecipeManager.h"
#include "Railroad/KRRailroadTimeTable.h"
#include "Railroad/KRRailroadTrackConnectionComponent.h"
#include "Railroad/KRTrain.h"
#include "Railroad/KRTrainStationIdentifier.h"
#include "Resources/KRResourceNodeBase.h"
#include "SampleConstruction.h"
#include "SampleTransport.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( SampleFactory )

DEFINE_LOG_CATEGORY_STATIC( LogSampleFactory, Log, All );

namespace
{
	// Must be present as an option in the world's URL for the factory to be built.
	const TCHAR* const SampleFactoryOption = TEXT( "SampleFactory" );
	constexpr double FoundationWidth = 800.0;

	bool HasRoom( const UKRFactoryConnectionComponent& port ) { return !port.IsConnected(); }
	bool HasRoom( const UKRPipeConnectionComponent& port ) { return !port.IsConnected(); }
	// A circuit connection can take several wires, so it has room until the last place is used.
	// The other ports have room only while nothing is connected.
	bool HasRoom( const UKRCircuitConnectionComponent& port ) { return port.GetNumFreeConnections() > 0; }

	/** Builds the entries of one plan, and remembers its buildings for the links. Each function returns false after it has logged a fault of the plan. */
	class FPlanBuilder
	{
	public:
		explicit FPlanBuilder( const ASampleFactory& site )
			: mSite( site )
			, mWorld( *site.GetWorld() )
		{}

		bool Build( const FSampleFloor& floor )
		{
			if( !SampleConstruction::GetBuildableClass( floor.Recipe ) )
			{
				return Fail( TEXT( "A floor" ), TEXT( "has no recipe for a building" ) );
			}
			for( int32 X = 0; X < floor.NumFoundations.X; ++X )
			{
				for( int32 Y = 0; Y < floor.NumFoundations.Y; ++Y )
				{
					// The floor's location is that of its first foundation. With 3 by 2
					// foundations the last one stands at an offset of 1600 and 800, and a count of
					// zero builds nothing.
					const FVector Location = mSite.GetActorLocation() + floor.Location + FVector( X, Y, 0.0 ) * FoundationWidth;
					SampleConstruction::Build( mWorld, floor.Recipe, FTransform( Location ), []( AKRBuildable& ) {} );
				}
			}
			return true;
		}

		bool Build( const FSampleBuilding& entry )
		{
			const TSubclassOf<AKRBuildable> Class = SampleConstruction::GetBuildableClass( entry.Recipe );
			if( !Class )
			{
				return Fail( entry.Name.ToString(), TEXT( "has no recipe for a building" ) );
			}
			AActor* const Resource = mSite.mResources.FindRef( entry.Name );
			// The class default object answers whether the extractor suits the resource, so a
			// misfit or a missing resource is found before anything is spawned.
			const AKRBuildableResourceExtractorBase* const Extractor = Cast<AKRBuildableResourceExtractorBase>( Class->GetDefaultObject() );
			if( Extractor && !( Resource && Extractor->CanOccupyResource( Resource ) ) )
			{
				return Fail( entry.Name.ToString(), TEXT( "has no free resource that suits it" ) );
			}

			// A resource node dictates the place and overrides the planned location, while the yaw
			// still comes from the plan.
			const FVector Location = Cast<AKRResourceNodeBase>( Resource ) ? Resource->GetActorLocation() : ToWorld( entry.Location );
			AKRBuildable& Building = SampleConstruction::Build( mWorld, entry.Recipe, FTransform( FRotator( 0.0, entry.Yaw, 0.0 ), Location ),
				[ Resource ]( AKRBuildable& unfinished )
				{
					if( AKRBuildableResourceExtractorBase* const NewExtractor = Cast<AKRBuildableResourceExtractorBase>( &unfinished ) )
					{
						// Set while the building is unfinished, so that it begins play with its
						// resource.
						NewExtractor->SetExtractableResource( Resource );
					}
				} );
			// Links, trains and drones look buildings up by name, and a later entry of the same
			// name replaces this one.
			mBuildings.Add( entry.Name.ToString(), &Building );
			SetToWork( Building, entry );
			return true;
		}

		// The class that the recipe makes picks the build function, whose port type in turn
		// decides in Link which components are searched. A null class matches none and is
		// reported.
		bool Build( const FSampleLink& link )
		{
			const UClass* const Class = SampleConstruction::GetBuildableClass( link.Recipe );
			if( Class && Class->IsChildOf<AKRBuildableConveyorBelt>() )
			{
				return Link( link, &SampleConstruction::BuildBelt );
			}
			if( Class && Class->IsChildOf<AKRBuildableConveyorLift>() )
			{
				return Link( link, &SampleConstruction::BuildLift );
			}
			if( Class && Class->IsChildOf<AKRBuildablePipeline>() )
			{
				return Link( link, &SampleConstruction::BuildPipeline );
			}
			if( Class && Class->IsChildOf<AKRBuildableWire>() )
			{
				return Link( link, &SampleConstruction::BuildWire );
			}
			return Fail( TEXT( "The link from " ) + link.From, TEXT( "has no recipe for a belt, a lift, a pipeline or a wire" ) );
		}

		bool Build( const FSampleStation& entry )
		{
			const FTransform Place( FRotator( 0.0, entry.Yaw, 0.0 ), ToWorld( entry.Location ) );
			AKRBuildableTrainPlatform* Platform = &SampleTransport::BuildPlatform( mWorld, entry.Recipe, mSite.mTrackRecipe, Place );
			// The first platform must be a railroad station, as the cast is checked and not
			// tested.
			CastChecked<AKRBuildableRailroadStation>( Platform )->GetStationIdentifier()->SetStationName( entry.Title );
			mBuildings.Add( entry.Name.ToString(), Platform );
			// Trains leave through connection 1 of the station, and the entry is known only when
			// the last platform is in place. The reference stays valid because the loop below adds
			// nothing to mLines.
			FLineEnds& Ends = mLines.Add( entry.Name.ToString(), { .Exit = Platform->GetRailroadTrack()->GetConnection( 1 ) } );

			int32 Number = 0;
			for( const TSubclassOf<UKRRecipe> Recipe : entry.Platforms )
			{
				Platform = &SampleTransport::BuildPlatformBehind( *Platform, Recipe, mSite.mTrackRecipe );
				// Platforms are numbered from 1, so a station called North has North1 right behind
				// it, and links can use that name.
				mBuildings.Add( FString::Printf( TEXT( "%s%d" ), *entry.Name.ToString(), ++Number ), Platform );
				if( AKRBuildableTrainPlatformCargo* const Cargo = Cast<AKRBuildableTrainPlatformCargo>( Platform ) )
				{
					Cargo->SetIsInLoadMode( !entry.Unloads );
				}
			}
			// Without further platforms this is the other end of the station's own track.
			Ends.Entry = Platform->GetRailroadTrack()->GetConnection( 0 );
			return true;
		}

		bool Build( const FSampleTrack& entry )
		{
			// These point into mLines and may become invalid when it grows, so they are used up
			// before the new track is added.
			const FLineEnds* const From = mLines.Find( entry.From );
			const FLineEnds* const To = mLines.Find( entry.To );
			// An empty To leaves the track with an open end, while a name that is not found is a
			// fault. A track can join earlier tracks, so their order in the plan counts.
			if( !From || ( !To && !entry.To.IsEmpty() ) )
			{
				return Fail( From ? entry.To : entry.From, TEXT( "is no station or track that is built before the track that needs it" ) );
			}
			TArray<FVector> Corners;
			for( const FVector& Corner : entry.Corners )
			{
				Corners.Add( ToWorld( Corner ) );
			}
			const auto [ Entry, Exit ] = SampleTransport::BuildTracks( mSite.mTrackRecipe, *From->Exit, Corners, To ? To->Entry : nullptr );
			if( entry.Signal )
			{
				SampleTransport::BuildSignal( entry.Signal, *From->Exit );
			}
			mLines.Add( entry.Name.ToString(), { Entry, Exit } );
			return true;
		}

		/** Places the signals of the stations, which guard the tracks that arrive there. */
		bool BuildSignal( const FSampleStation& entry )
		{
			// Finds only tracks that are already linked to the station's row, so this must run
			// after the tracks are built.
			const TArray<UKRRailroadTrackConnectionComponent*> Arriving = mLines[ entry.Name.ToString() ].Entry->GetConnections();
			if( entry.Signal && Arriving.IsEmpty() )
			{
				return Fail( entry.Name.ToString(), TEXT( "has a signal, but no track arrives there" ) );
			}
			if( entry.Signal )
			{
				// The signal goes to the connection of the first arriving track, not to the
				// station's own.
				SampleTransport::BuildSignal( entry.Signal, *Arriving[ 0 ] );
			}
			return true;
		}

		bool Build( const FSampleTrain& entry )
		{
			TArray<FTimeTableStop> Stops;
			AKRBuildableRailroadStation* Start = nullptr;
			for( const FString& Stop : entry.Stops )
			{
				// Overwritten at each stop, so the train is built at the last one: with stops A
				// and B it starts at B. Without stops it stays null.
				Start = Find<AKRBuildableRailroadStation>( Stop );
				if( !Start )
				{
					return Fail( Stop, TEXT( "is no train station" ) );
				}
				Stops.AddDefaulted_GetRef().Station = Start->GetStationIdentifier();
			}
			if( !Start || entry.Vehicles.IsEmpty() )
			{
				return Fail( entry.Title.ToString(), TEXT( "has no stops or no vehicles" ) );
			}
			AKRTrain& Train = SampleTransport::BuildTrain( entry.Vehicles, *Start );
			Train.SetTrainName( entry.Title );
			// The timetable is filled before self-driving is switched on, so the train has stops
			// to head for.
			Train.NewTimeTable()->SetStops( Stops );
			Train.SetSelfDrivingEnabled( true );
			return true;
		}

		bool Build( const FSampleTruck& entry )
		{
			if( entry.Corners.Num() < 3 )
			{
				return Fail( TEXT( "A truck" ), TEXT( "needs at least three corners" ) );
			}
			TArray<FVector> Corners;
			for( const FVector& Corner : entry.Corners )
			{
				Corners.Add( ToWorld( Corner ) );
			}
			SampleTransport::BuildTruck( mWorld, entry.Recipe, entry.Fuel, Corners, entry.Speed );
			return true;
		}

		bool Build( const FSampleDrone& entry )
		{
			AKRBuildableDroneStation* const Home = Find<AKRBuildableDroneStation>( entry.Home );
			AKRBuildableDroneStation* const Destination = Find<AKRBuildableDroneStation>( entry.Destination );
			if( !Home || !Destination )
			{
				return Fail( Home ? entry.Destination : entry.Home, TEXT( "is no drone station" ) );
			}
			SampleTransport::BuildDrone( entry.Recipe, *Home, *Destination );
			return true;
		}

	private:
		/** The ends of a station's row or of a line, through which trains come in and out. */
		struct FLineEnds
		{
			UKRRailroadTrackConnectionComponent* Entry = nullptr;
			UKRRailroadTrackConnectionComponent* Exit = nullptr;
		};

		FVector ToWorld( const FVector& location ) const { return mSite.GetActorLocation() + location; }

		template<class T> T* Find( const FString& name ) const { return Cast<T>( mBuildings.FindRef( name ) ); }

		static void SetToWork( AKRBuildable& building, const FSampleBuilding& entry )
		{
			if( AKRBuildableManufacturer* const Manufacturer = Cast<AKRBuildableManufacturer>( &building ) )
			{
				// Players and console commands know only the available recipes.
				if( AKRRecipeManager* const Recipes = AKRRecipeManager::Get( building.GetWorld() ); Recipes && entry.Makes )
				{
					Recipes->AddAvailableRecipe( entry.Makes );
				}
				Manufacturer->SetRecipe( entry.Makes );
			}
			if( AKRBuildableSplitterSmart* const Sorter = Cast<AKRBuildableSplitterSmart>( &building ) )
			{
				Sorter->SetSortRules( entry.SortRules );
			}
			// Gathers the fuel store of whichever kind of building this is, so that one place
			// below fills it. It stays null for buildings without one.
			UKRInventoryComponent* FuelInventory = nullptr;
			if( const AKRBuildableGeneratorFuel* const Plant = Cast<AKRBuildableGeneratorFuel>( &building ) )
			{
				FuelInventory = Plant->GetFuelInventory();
			}
			if( AKRBuildableDockingStation* const Station = Cast<AKRBuildableDockingStation>( &building ) )
			{
				// The plan says whether the station unloads, but the station is told whether it
				// loads, hence the negation.
				Station->SetIsInLoadMode( !entry.Unloads );
				FuelInventory = Station->GetFuelInventory();
			}
			if( const AKRBuildableDroneStation* const Station = Cast<AKRBuildableDroneStation>( &building ) )
			{
				FuelInventory = Station->GetFuelInventory();
			}
			if( FuelInventory && entry.Fuel.ItemClass )
			{
				FuelInventory->AddStack( FInventoryStack( entry.Fuel.Amount, entry.Fuel.ItemClass ) );
			}
		}

		// TPort follows from the build function that is passed in: with BuildWire, both ends are
		// searched as circuit connections.
		template<class TPort> bool Link( const FSampleLink& link, void ( *build )( TSubclassOf<UKRRecipe>, TPort&, TPort& ) ) const
		{
			TPort* const From = FindFreePort<TPort>( link.From );
			TPort* const To = FindFreePort<TPort>( link.To );
			if( !From || !To )
			{
				return Fail( From ? link.To : link.From, TEXT( "is no free port of the kind that its link needs" ) );
			}
			build( link.Recipe, *From, *To );
			return true;
		}

		// A path such as Smelter.Output splits into a building and a port name. Without a dot
		// Split changes neither string, so the whole path names the building and its first port of
		// the type is taken. That port must have room, as no other is tried.
		template<class TPort> TPort* FindFreePort( const FString& path ) const
		{
			FString BuildingName = path;
			FString PortName;
			path.Split( TEXT( "." ), &BuildingName, &PortName );
			AKRBuildable* const Building = mBuildings.FindRef( BuildingName );
			if( !Building )
			{
				return nullptr;
			}
			TPort* const Port = PortName.IsEmpty() ? Building->FindComponentByClass<TPort>() : FindObject<TPort>( Building, *PortName );
			return Port && HasRoom( *Port ) ? Port : nullptr;
		}

		bool Fail( const FString& entry, const TCHAR* fault ) const
		{
			UE_LOG( LogSampleFactory, Error, TEXT( "The plan of %s cannot be built: %s %s" ), *mSite.GetName(), *entry, fault );
			return false;
		}

		const ASampleFactory& mSite;
		UWorld& mWorld;
		TMap<FString, AKRBuildable*> mBuildings;
		// Stations and tracks share these names, so a track called like a station would replace
		// its ends.
		TMap<FString, FLineEnds> mLines;
	};
}

ASampleFactory::ASampleFactory() { RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "Root" ) ); }

void ASampleFactory::BeginPlay()
{
	Super::BeginPlay();

	const AKRGameMode* const GameMode = GetWorld()->GetAuthGameMode<AKRGameMode>();
	// Clients have no game mode, so only the server builds, and not when a save is to be loaded.
	if( GameMode && !GameMode->ShouldLoadSave() && GetWorld()->URL.HasOption( SampleFactoryOption ) )
	{
		// The subsystems and the resources may begin play after this actor.
		GetWorldTimerManager().SetTimerForNextTick( this, &ASampleFactory::BuildForNewSession );
	}
}

void ASampleFactory::BuildForNewSession()
{
	// A failure has already been logged by the builder.
	if( Build() )
	{
		UE_LOG( LogSampleFactory, Display, TEXT( "The sample factory is built at X=%.0f Y=%.0f" ), GetActorLocation().X, GetActorLocation().Y );
	}
}

bool ASampleFactory::Build() const
{
	FPlanBuilder Builder( *this );
	const auto BuildAll = [ &Builder ]( const auto& entries )
	{ return Algo::AllOf( entries, [ &Builder ]( const auto& entry ) { return Builder.Build( entry ); } ); };
	// The chain stops at the first false, and its order matters. Tracks need the ends of the
	// stations, signals need the tracks that arrive, and links, trains and drones look up the
	// buildings and platforms made before them.
	return BuildAll( mFloors ) && BuildAll( mBuildings ) && BuildAll( mStations ) && BuildAll( mTracks )
		&& Algo::AllOf( mStations, [ &Builder ]( const FSampleStation& station ) { return Builder.BuildSignal( station ); } ) && BuildAll( mLinks )
		&& BuildAll( mTrains ) && BuildAll( mTrucks ) && BuildAll( mDrones );
}
