/*
 * Decides which creatures a spawner owes the world and whether it may start now. Each entry of
 * mSpawnData is one place that holds a creature, its spline and its kill record. With authority,
 * the spawner registers with the creature subsystem, which refreshes the kill records and asks
 * IsReadyToSpawn before it starts the spawner. Deaths reach the places through CreatureDied or,
 * for those that the subsystem kept for later, through CatchUpOnDeaths in BeginPlay.
 */
#include "Creature/KRCreatureSpawner.h"

#include "BehaviorTree/BlackboardComponent.h"
#include "Components/CapsuleComponent.h"
#include "Creature/KRCreature.h"
#include "Creature/KRCreatureController.h"
#include "Creature/KRCreatureSubsystem.h"
#include "Engine/CollisionProfile.h"
#include "Engine/World.h"
#include "Factory/KRBuildableSubsystem.h"
#include "KRLogCategories.h"
#include "Math/RandomStream.h"
#include "Rendering/KRProximitySubsystem.h"
#include "Rendering/KRSplinePath.h"
#include "World/KRTimeSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCreatureSpawner )

/** The seconds between two tests whether the spawner is near a base. */
static constexpr float NearBaseTestInterval = 30.f;

AKRCreatureSpawner::AKRCreatureSpawner()
{
	PrimaryActorTick.bCanEverTick = true;
	// The tick does nothing but spawn, so it stays off until SpawnCreatures turns it on.
	PrimaryActorTick.bStartWithTickEnabled = false;

	mCapsuleComponent = CreateDefaultSubobject<UCapsuleComponent>( TEXT( "CollisionCapsule" ) );
	mCapsuleComponent->InitCapsuleSize( 40.f, 92.f );
	mCapsuleComponent->SetCollisionProfileName( UCollisionProfile::NoCollision_ProfileName );
	mCapsuleComponent->SetShouldUpdatePhysicsVolume( true );
	RootComponent = mCapsuleComponent;
}

void AKRCreatureSpawner::BeginPlay()
{
	Super::BeginPlay();
	AKRCreatureSubsystem* const Subsystem = AKRCreatureSubsystem::Get( GetWorld() );
	if( Subsystem )
	{
		// The subsystem starts and stops spawners in its own tick, so a spawner ticks after that
		// decision within the same frame.
		AddTickPrerequisiteActor( Subsystem );
	}
	if( !HasAuthority() )
	{
		return;
	}

	if( Subsystem )
	{
		// This comes before the clamp below, so that the days of the deaths added here are clamped
		// as well.
		CatchUpOnDeaths( *Subsystem );
	}
	if( const AKRTimeOfDaySubsystem* const Time = AKRTimeOfDaySubsystem::Get( GetWorld() ) )
	{
		for( FSpawnData& SpawnData : mSpawnData )
		{
			// A kill day that lies ahead of the clock would hold back the respawn until the clock
			// had caught up. With a kill on day 12 and 3 passed days, the entry becomes day 3. The
			// -1 of a place without a kill stays as it is.
			SpawnData.KilledOnDayNr = FMath::Min( SpawnData.KilledOnDayNr, Time->GetPassedDays() );
		}
	}
	if( !IsValid( mCreatureClass ) )
	{
		UE_LOG( LogCreature, Error, TEXT( "AKRCreatureSpawner::BeginPlay - Spawner \"%s\" has no creature class set." ), *GetName() );
	}
	else if( Subsystem )
	{
		Subsystem->RegisterSpawner( this );
	}
}

void AKRCreatureSpawner::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );
	if( AKRCreatureSubsystem* const Subsystem = HasAuthority() ? AKRCreatureSubsystem::Get( GetWorld() ) : nullptr )
	{
		Subsystem->UnregisterSpawner( this );
	}
}

void AKRCreatureSpawner::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) { TryRecoupleCreatureAndSpawner(); }

// Restores the links from creature to spawner after a load, starting from the places, which still
// know their creatures. The blackboard is written last, when spawner and spline are set.
void AKRCreatureSpawner::TryRecoupleCreatureAndSpawner()
{
	for( FSpawnData& SpawnData : mSpawnData )
	{
		AKRCreature* const Creature = SpawnData.Creature;
		if( !IsValid( Creature ) )
		{
			continue;
		}
		Creature->SetSpawner( this );
		if( !IsValid( Creature->GetSplinePath() ) )
		{
			SetSplineOfCreature( SpawnData );
		}
		AKRCreatureController* const Controller = Creature->GetCreatureController();
		if( UBlackboardComponent* const Blackboard = IsValid( Controller ) ? Controller->GetBlackboardComponent() : nullptr )
		{
			Controller->WriteCreatureToBlackboard( *Blackboard );
		}
	}
}

void AKRCreatureSpawner::SetSplineOfCreature( FSpawnData& spawnData ) const
{
	if( mSplines.IsEmpty() )
	{
		return;
	}
	// A valid index is kept, so a creature that lost its spline gets the same one back. Otherwise
	// a random one is drawn and remembered in the place. The caller must make sure that the place
	// has a creature.
	if( !mSplines.IsValidIndex( spawnData.SplineIndex ) )
	{
		spawnData.SplineIndex = FMath::RandRange( 0, mSplines.Num() - 1 );
	}
	spawnData.Creature->SetSplinePath( mSplines[ spawnData.SplineIndex ] );
}

// ---------------------------------------------------------------------------------------------------------------------
// The places of the creatures

void AKRCreatureSpawner::PopulateSpawnData()
{
	// The seed is drawn once and then kept, so the same seed and range give the same number of
	// places again. Existing places are thrown away together with their creature links and kill
	// records, which is why the callers first ask NeedsSpawnData.
	if( mSeed == INDEX_NONE )
	{
		mSeed = FMath::Rand();
	}
	const int32 Range = mNumberOfCreatures.Max - mNumberOfCreatures.Min;
	// The fraction is below 1, so the result runs from 0 to Range inclusive. With Min 2, Max 4 and
	// a fraction of 0.5, 3 * 0.5 is cut to 1, which makes 3 places. A Max at or below Min gives
	// just Min.
	const int32 NumAdditional = Range > 0 ? FMath::TruncToInt( static_cast<float>( Range + 1 ) * FRandomStream( mSeed ).GetFraction() ) : 0;
	mSpawnData.Reset();
	mSpawnData.SetNum( FMath::Max( mNumberOfCreatures.Min + NumAdditional, 0 ) );
}

bool AKRCreatureSpawner::CanSpawnCreature( const FSpawnData& spawnData ) const
{
	// A base nearby blocks only places with an earlier kill; a place that never lost its creature
	// is still filled there. The base test is the cached one, as fresh as the last
	// TraceForNearbyBase.
	return !spawnData.WasKilled && !IsValid( spawnData.Creature ) && ( spawnData.NumTimesKilled < 1 || !mCachedIsNearBase );
}

bool AKRCreatureSpawner::ShouldResetKillStatus( const FSpawnData& spawnData, int32 day ) const
{
	// A negative kill day means that no kill is pending. With a kill on day 3 and a respawn time
	// of 2, the place opens again on day 5.
	return spawnData.KilledOnDayNr >= 0 && day - spawnData.KilledOnDayNr >= mRespawnTimeIndays;
}

void AKRCreatureSpawner::UpdateKillStatus( int32 day )
{
	// A negative respawn time means that killed creatures stay dead.
	if( mRespawnTimeIndays < 0 )
	{
		return;
	}
	for( FSpawnData& SpawnData : mSpawnData )
	{
		if( ShouldResetKillStatus( SpawnData, day ) )
		{
			// NumTimesKilled is left alone, so the rule about nearby bases in CanSpawnCreature
			// outlives the reset.
			SpawnData.WasKilled = false;
			SpawnData.KilledOnDayNr = INDEX_NONE;
		}
	}
}

void AKRCreatureSpawner::CreatureDied( AActor* thisActor )
{
	// A creature that belongs to none of the places finds no entry, and its death is ignored here.
	FSpawnData* const SpawnData = Cast<AKRCreature>( thisActor )
		? mSpawnData.FindByPredicate( [ thisActor ]( const FSpawnData& data ) { return data.Creature == thisActor; } )
		: nullptr;
	if( SpawnData )
	{
		const AKRTimeOfDaySubsystem* const Time = AKRTimeOfDaySubsystem::Get( GetWorld() );
		SpawnData->NoteKill( Time ? Time->GetPassedDays() : 0 );
	}
}

void AKRCreatureSpawner::CatchUpOnDeaths( AKRCreatureSubsystem& subsystem )
{
	// Each death uses up one place without a living creature. Deaths beyond the number of such
	// places are dropped, since the subsystem has already removed them from its own list.
	for( const int32 Day : subsystem.TakeUnreportedDeaths( *this ) )
	{
		// The dead creature is not known any more, but any place without a living one is as good.
		FSpawnData* const SpawnData = mSpawnData.FindByPredicate(
			[]( const FSpawnData& data ) { return !data.WasKilled && !( IsValid( data.Creature ) && data.Creature->IsAliveAndWell() ); } );
		if( SpawnData )
		{
			SpawnData->NoteKill( Day );
		}
	}
}

void AKRCreatureSpawner::DestroyCreatures()
{
	for( FSpawnData& SpawnData : mSpawnData )
	{
		// Persistent creatures stay in the world and keep their place, so no second creature is
		// spawned for it.
		if( IsValid( SpawnData.Creature ) && !SpawnData.Creature->IsPersistent() )
		{
			SpawnData.Creature->Destroy();
			SpawnData.Creature = nullptr;
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Queries

TSubclassOf<AKRCreature> AKRCreatureSpawner::GetCreatureToSpawn() const
{
	// While arachnids are disabled, an arachnid class gives way to its override. If that override
	// is not set, the result is null, IsTimeForCreature fails, and the spawner does not become
	// ready.
	const AKRCreatureSubsystem* const Subsystem = AKRCreatureSubsystem::Get( GetWorld() );
	const bool IsReplaced = mCreatureClass && Subsystem && Subsystem->GetArachnidCreaturesDisabled() && mCreatureClass.GetDefaultObject()->GetIsArachnid();
	return IsReplaced ? mCreatureClassArachnidOverride : mCreatureClass;
}

TArray<AKRCreature*> AKRCreatureSpawner::GetCreatures() const
{
	TArray<AKRCreature*> Creatures;
	for( const FSpawnData& SpawnData : mSpawnData )
	{
		if( IsValid( SpawnData.Creature ) )
		{
			Creatures.Add( SpawnData.Creature );
		}
	}
	return Creatures;
}

// Creatures already in the array are not added twice. The return value is a copy of the whole
// array, including what the caller had put in before.
TArray<AKRCreature*> AKRCreatureSpawner::AppendCreatures( TArray<AKRCreature*>& out_creatures ) const
{
	for( AKRCreature* const Creature : GetCreatures() )
	{
		out_creatures.AddUnique( Creature );
	}
	return out_creatures;
}

TArray<AKRSplinePath*> AKRCreatureSpawner::GetSplines() const { return TArray<AKRSplinePath*>( mSplines ); }

int32 AKRCreatureSpawner::GetNumUnspawnedCreatures() const
{
	int32 Num = 0;
	for( const FSpawnData& SpawnData : mSpawnData )
	{
		Num += CanSpawnCreature( SpawnData );
	}
	return Num;
}

float AKRCreatureSpawner::GetSpawnDistance() const
{
	if( mSpawnDistanceOverride > 0.f )
	{
		return mSpawnDistanceOverride;
	}
	const TSubclassOf<AKRCreature> CreatureClass = GetCreatureToSpawn();
	return IsValid( CreatureClass ) ? CreatureClass.GetDefaultObject()->GetSpawnDistance() : 0.f;
}

// More than a query: it creates missing places and refreshes the cached base test. The tests that
// need neither come first.
bool AKRCreatureSpawner::IsReadyToSpawn()
{
	if( !IsValid( mCreatureClass ) )
	{
		UE_LOG( LogCreature, Error, TEXT( "AKRCreatureSpawner::IsReadyToSpawn - Spawner \"%s\" has no creature class set." ), *GetName() );
		return false;
	}
	if( mIsActive || !IsTimeForCreature() )
	{
		return false;
	}
	if( NeedsSpawnData() )
	{
		UE_LOG( LogGame, Log, TEXT( "%s spawner has no spawn data. Forcing a respawn" ), *GetFullName() );
		PopulateSpawnData();
	}

	const AKRCreatureSubsystem* const Subsystem = AKRCreatureSubsystem::Get( GetWorld() );
	const TSubclassOf<AKRCreature> CreatureClass = GetCreatureToSpawn();
	// The replacement class can itself be an arachnid, so the class that would really spawn is
	// tested again.
	if( Subsystem && Subsystem->GetArachnidCreaturesDisabled() && CreatureClass && CreatureClass.GetDefaultObject()->GetIsArachnid() )
	{
		return false;
	}

	const float Now = static_cast<float>( GetWorld()->GetTimeSeconds() );
	// The base test is repeated at most once per interval for each spawner. It has to run before
	// the count below, because CanSpawnCreature reads its result.
	if( Now - mLastNearBaseTraceTime >= NearBaseTestInterval )
	{
		TraceForNearbyBase();
		mLastNearBaseTraceTime = Now;
	}
	return GetNumUnspawnedCreatures() > 0;
}

bool AKRCreatureSpawner::IsTimeForCreature() const
{
	const TSubclassOf<AKRCreature> CreatureClass = GetCreatureToSpawn();
	const AKRTimeOfDaySubsystem* const Time = AKRTimeOfDaySubsystem::Get( GetWorld() );
	if( !IsValid( CreatureClass ) || !Time )
	{
		return false;
	}
	if( mCanSpawnDuringDay && Time->IsDay() )
	{
		return true;
	}
	// The night rule also covers the part of the day in which GetDayPct has not passed the limit
	// of the class: with a limit of 10, a value of 8 passes and 12 does not.
	return mCanSpawnDuringNight && ( Time->IsNight() || CreatureClass.GetDefaultObject()->GetDayTimePctAsNight() >= Time->GetDayPct() );
}

void AKRCreatureSpawner::TraceForNearbyBase()
{
	const AKRBuildableSubsystem* const Buildables = AKRBuildableSubsystem::Get( GetWorld() );
	const AKRProximitySubsystem* const Proximity = AKRProximitySubsystem::GetProximitySubsystem( this );
	// If either subsystem is missing, the spawner counts as not near a base, and places with
	// earlier kills may be filled.
	mCachedIsNearBase = Buildables && Proximity
		&& Proximity->IsNearBase( GetActorLocation(), Buildables->GetDistanceConsideredClose(), Buildables->GetNumFactoriesNeededForCloseCheck(), false );
	UE_CLOG( !Buildables || !Proximity, LogTemp, Error, TEXT( "Failed to check near base!" ) );
}
