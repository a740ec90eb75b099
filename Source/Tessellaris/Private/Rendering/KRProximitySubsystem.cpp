/*
 * Answers whether enough buildings, counted or weighted, stand near a location. Their positions
 * and weights are kept in a map of grid regions, so that a query can skip the distant ones.
 * Registering an actor finds or spawns the subsystem through a holder in the world, while removing
 * one only looks it up. The same actor also reuses decals, finds the particle system of a map area
 * and attaches itself to the player's pawn.
 */
#include "Rendering/KRProximitySubsystem.h"

#include "Components/DecalComponent.h"
#include "Engine/World.h"
#include "EngineUtils.h"
#include "GameFramework/Pawn.h"
#include "HAL/PlatformTime.h"
#include "KRSubsystemClasses.h"
#include "Kismet/GameplayStatics.h"
#include "Map/KRMapArea.h"
#include "Particles/ParticleSystem.h"
#include "Player/KRPlayerController.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRProximitySubsystem )

AKRProximitySubsystem::AKRProximitySubsystem()
{
	PrimaryActorTick.bCanEverTick = true;
	PrimaryActorTick.TickInterval = 0.3f;

	mRootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "RootComponent" ) );
	RootComponent = mRootComponent;
}

void AKRProximitySubsystem::BeginPlay()
{
	// The holder is filled before the parent call, so that Blueprint code which runs on begin play
	// can already find this actor.
	if( UKRProximitySubsystemHolder* Holder = GetWorld()->GetSubsystem<UKRProximitySubsystemHolder>() )
	{
		Holder->SubsystemPtr = this;
	}
	Super::BeginPlay();
}

void AKRProximitySubsystem::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );
	// Only the actor that the holder points to may clear it. Otherwise the end of a second one
	// would hide the first.
	if( FindProximitySubsystem( GetWorld() ) == this )
	{
		GetWorld()->GetSubsystem<UKRProximitySubsystemHolder>()->SubsystemPtr.Reset();
	}
}

AKRProximitySubsystem* AKRProximitySubsystem::FindProximitySubsystem( const UWorld* world )
{
	// The static getter accepts a null world and returns null for it.
	const UKRProximitySubsystemHolder* Holder = UWorld::GetSubsystem<UKRProximitySubsystemHolder>( world );
	return Holder ? Holder->SubsystemPtr.Get() : nullptr;
}

AKRProximitySubsystem* AKRProximitySubsystem::GetProximitySubsystem( UObject* World )
{
	UWorld* GameWorld = World ? World->GetWorld() : nullptr;
	UKRProximitySubsystemHolder* Holder = UWorld::GetSubsystem<UKRProximitySubsystemHolder>( GameWorld );
	if( !Holder )
	{
		return nullptr;
	}

	// While the world is torn down nothing is searched for or spawned, so callers must expect
	// null.
	if( !Holder->SubsystemPtr.IsValid() && !GameWorld->bIsTearingDown )
	{
		// One that is placed in the level may not have begun play yet. A second one would take entries that the placed one never sees.
		if( TActorIterator<AKRProximitySubsystem> Placed( GameWorld ); Placed )
		{
			Holder->SubsystemPtr = *Placed;
		}
		else if( UClass* Class = UKRSubsystemClasses::Get().mProximitySubsystemClass.LoadSynchronous() )
		{
			Holder->SubsystemPtr = GameWorld->SpawnActor<AKRProximitySubsystem>( Class, FTransform::Identity );
		}
	}
	return Holder->SubsystemPtr.Get();
}

void AKRProximitySubsystem::StaticRegisterFactoryBuildingToProximitySystem( AActor* Actor, float Weight )
{
	// A null actor has no world and thus yields no subsystem, so Actor is only dereferenced when
	// it is set.
	if( AKRProximitySubsystem* Subsystem = GetProximitySubsystem( Actor ) )
	{
		Subsystem->RegisterFactoryBuildingToProximitySystem( Actor->GetActorLocation(), Weight );
	}
}

void AKRProximitySubsystem::StaticRemoveFactoryBuildingToProximitySystem( AActor* Actor, float Weight )
{
	// A subsystem that does not exist holds no entry, so none is spawned just to remove something.
	if( AKRProximitySubsystem* Subsystem = Actor ? FindProximitySubsystem( Actor->GetWorld() ) : nullptr )
	{
		Subsystem->RemoveFactoryBuildingToProximitySystem( Actor->GetActorLocation(), Weight );
	}
}

void AKRProximitySubsystem::RegisterFactoryBuildingToProximitySystem( FVector Location, float Weight )
{
	// The key comes from the rounded float position, which is also what is stored and compared.
	// Near a region border, the exact double position could fall into a different region.
	const FVector3f Position( Location );
	mRegionEntries.FindOrAdd( GetRegionKey( FVector( Position ) ) ).Add( { Position, Weight } );
}

void AKRProximitySubsystem::RemoveFactoryBuildingToProximitySystem( FVector Location, float Weight )
{
	const FVector3f Position( Location );
	if( TArray<FProximityEntry>* Entries = mRegionEntries.Find( GetRegionKey( FVector( Position ) ) ) )
	{
		// Position and weight are compared exactly, so a removal must pass the values of the
		// registration. Of several equal entries only one goes.
		const int32 Index = Entries->IndexOfByPredicate(
			[ & ]( const FProximityEntry& entry ) { return entry.Position == Position && entry.Weight == Weight; } );
		if( Index != INDEX_NONE )
		{
			// The order within a region has no meaning. An emptied region stays in the map and
			// still counts as a region there.
			Entries->RemoveAtSwap( Index );
		}
	}
}

FIntVector AKRProximitySubsystem::GetRegionKey( const FVector& location ) const
{
	// Rounds to the nearest multiple of the region size, with halves going up. With a size of
	// 1000, 1499 gives 1000 and 1500 gives 2000, so the region 1000 reaches from 500 up to 1500.
	const auto Snap = [ this ]( double coordinate )
	{
		// Coordinates that are too large or not a number share the outermost regions.
		const double Snapped = FMath::GridSnap( coordinate, mRegionSize );
		// NaN fails the comparison and so becomes MIN_int32 without being cast.
		return Snapped > MIN_int32 ? static_cast<int32>( FMath::Min<double>( Snapped, MAX_int32 ) ) : MIN_int32;
	};
	return FIntVector( Snap( location.X ), Snap( location.Y ), Snap( location.Z ) );
}

// Passes on each region that the box of the given range around the location touches, or simply
// every region if that takes fewer steps. The function therefore has to test the distance of the
// entries itself.
void AKRProximitySubsystem::ForEachRegionNear( const FVector& location, double range, TFunctionRef<void( const TArray<FProximityEntry>& )> function ) const
{
	const double Size = mRegionSize;
	// Numbers the cells with the same rounding as GetRegionKey, so that a cell times the size is
	// its key. With a size of 1000, 1499 is in cell 1, whose key is 1000.
	const auto GetCell = [ Size ]( const FVector& point )
	{
		const FVector Cell = ( point + FVector( Size / 2.0 ) ) / Size;
		return FVector( FMath::FloorToDouble( Cell.X ), FMath::FloorToDouble( Cell.Y ), FMath::FloorToDouble( Cell.Z ) );
	};

	// With a size below 1, or beyond the range of a key, several cells would share a key, and their region would be counted twice.
	if( Size >= 1.0 && !location.ContainsNaN() && location.GetAbsMax() + range + Size < MAX_int32 )
	{
		const FVector Min = GetCell( location - FVector( range ) );
		const FVector Max = GetCell( location + FVector( range ) );
		// Looking up cells only pays if there are no more of them than regions. A range of 1500
		// around 0 with a size of 1000 spans the cells -1 to 2, so 4 per axis and 64 in total;
		// with fewer than 64 regions the loop at the end is used. The product is computed in
		// double, where a huge range cannot overflow it.
		if( const FVector Num = Max - Min + FVector( 1.0 ); Num.X * Num.Y * Num.Z <= mRegionEntries.Num() )
		{
			for( double X = Min.X; X <= Max.X; ++X )
			{
				for( double Y = Min.Y; Y <= Max.Y; ++Y )
				{
					for( double Z = Min.Z; Z <= Max.Z; ++Z )
					{
						if( const TArray<FProximityEntry>* Entries = mRegionEntries.Find( GetRegionKey( FVector( X, Y, Z ) * Size ) ) )
						{
							function( *Entries );
						}
					}
				}
			}
			return;
		}
	}

	for( const auto& Region : mRegionEntries )
	{
		function( Region.Value );
	}
}

bool AKRProximitySubsystem::IsNearBase( const FVector& Location, float Range, int32 MinimumRequiredBuildables, bool bIgnoreWeight ) const
{
	const double StartTime = FPlatformTime::Seconds();
	const FVector3f Position( Location );

	float Total = 0.f;
	const auto AddRegion = [ & ]( const TArray<FProximityEntry>& entries )
	{
		// Count and Weight start at zero for every region, and only the one that the chosen kernel
		// fills is added to the total.
		int32 Count = 0;
		float Weight = 0.f;
		if( bIgnoreWeight )
		{
			ComputeIsNearBaseNoWeight( Position, Range * Range, entries.GetData(), 0, entries.Num(), Count );
		}
		else
		{
			ComputeIsNearBase( Position, Range * Range, entries.GetData(), 0, entries.Num(), Weight );
		}
		Total += bIgnoreWeight ? static_cast<float>( Count ) : Weight;
	};
	// A range of zero or less finds nothing, so the total stays 0 and only a minimum of 0 or less
	// is met.
	if( Range > 0.f )
	{
		constexpr double RoundingMargin = 1.00001; // The kernels compute in float, and may accept an entry that is just outside the exact box.
		ForEachRegionNear( FVector( Position ), Range * RoundingMargin, AddRegion );
	}

	UE_LOG( LogTemp, Log, TEXT( "[%f ms]IsNearBase results: %f, %f" ), ( FPlatformTime::Seconds() - StartTime ) * 1000.0, Total, Range );
	// Rounding up lets a partial weight count as a whole building: a total of 2.1 satisfies a
	// minimum of 3.
	return FMath::CeilToDouble( Total ) >= MinimumRequiredBuildables;
}

UParticleSystem* AKRProximitySubsystem::GetParticleSystemFromMapArea( TSubclassOf<UKRMapArea> inArea ) const
{
	for( const FMapAreaParticleCollection& Collection : mMapAreaParticleCollection )
	{
		// The class must match exactly, so a subclass of a listed area is not found. The first
		// collection that lists the area wins.
		if( Collection.Areas.ContainsByPredicate( [ inArea ]( const TSubclassOf<UKRMapArea>& area ) { return area.Get() == inArea.Get(); } ) )
		{
			return Collection.Particle;
		}
	}
	return nullptr;
}

void AKRProximitySubsystem::SpawnPooledDecal(
	const UObject* WorldContext, UMaterialInterface* Material, FVector DecalSize, FVector Location, FRotator Rotation, float LifeSpan )
{
	// The pool is ordered from the oldest decal to the newest. The second test protects the access
	// to index 0 if the maximum is zero or less.
	if( mPooledDecals.Num() >= mMaxNumDecals && !mPooledDecals.IsEmpty() )
	{
		if( UDecalComponent* Oldest = mPooledDecals[ 0 ]; IsValid( Oldest ) && !Oldest->IsBeingDestroyed() )
		{
			Oldest->SetLifeSpan( LifeSpan );
			Oldest->SetDecalMaterial( Material );
			Oldest->DecalSize = DecalSize;
			Oldest->SetWorldLocationAndRotation( Location, Rotation );
			// Moving the reused decal to the back keeps that order: A, B, C becomes B, C, A, and B
			// is next.
			mPooledDecals.RemoveAt( 0 );
			mPooledDecals.Add( Oldest );
			return;
		}
		// A decal whose life span has ended is not null until it is collected. It leaves too, or the pool would grow until then.
		mPooledDecals.RemoveAll( []( const UDecalComponent* decal ) { return !IsValid( decal ); } );
	}

	// Reached while the pool has room, or after the dead decals were dropped from a full one.
	if( UDecalComponent* Decal = UGameplayStatics::SpawnDecalAtLocation( WorldContext, Material, DecalSize, Location, Rotation, LifeSpan ) )
	{
		mPooledDecals.Add( Decal );
	}
}

void AKRProximitySubsystem::SetupPlayerBinds( AKRPlayerController* controller )
{
	if( !controller )
	{
		return;
	}

	mOwningController = Cast<AKRPlayerController>( GetOwner() );
	// Adding uniquely keeps a repeated setup with the same controller from handling each event
	// twice.
	controller->MapAreaEntered.AddUniqueDynamic( this, &AKRProximitySubsystem::OnEnteredMapArea );
	controller->PawnChanged.AddUniqueDynamic( this, &AKRProximitySubsystem::OnPawnChanged );
	// A pawn that the controller already has will not be announced again, so it is handled here.
	if( IsValid( controller->GetPawn() ) )
	{
		OnPawnChanged( controller->GetPawn() );
	}
}

// The native default does nothing and leaves the reaction to an override.
void AKRProximitySubsystem::OnEnteredMapArea_Implementation( AKRPlayerControllerBase* playerController, TSubclassOf<UKRMapArea> newArea ) {}

void AKRProximitySubsystem::OnPawnChanged_Implementation( APawn* newPawn )
{
	if( newPawn )
	{
		// Location and rotation snap to the pawn, but the actor keeps its own world scale. A null
		// pawn leaves the attachment unchanged.
		AttachToActor( newPawn, FAttachmentTransformRules( EAttachmentRule::SnapToTarget, EAttachmentRule::SnapToTarget, EAttachmentRule::KeepWorld, false ) );
	}
}
