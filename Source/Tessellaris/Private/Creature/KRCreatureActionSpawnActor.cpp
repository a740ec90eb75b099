/*
 * Spawns actors at the creature's place, either when the action is performed or when a montage
 * notify of a listed class arrives. Each entry of mSpawnData names its triggers, its candidate
 * classes and a range for the count. TriggerSpawnData draws the count, and SpawnActor then draws a
 * class for each single actor. Spawning happens on the server only.
 */
#include "Creature/KRCreatureActionSpawnActor.h"

#include "Character/KRAnimNotify.h"
#include "Engine/World.h"
#include "KRLogCategories.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCreatureActionSpawnActor )

void UKRCreatureActionSpawnActor::PerformAction_Implementation()
{
	Super::PerformAction_Implementation();
	if( !HasAuthority() )
	{
		return;
	}
	for( const FKRCreatureActionSpawnData& SpawnData : mSpawnData )
	{
		if( SpawnData.ShouldTriggerOnPerform )
		{
			TriggerSpawnData( SpawnData );
		}
	}
}

void UKRCreatureActionSpawnActor::OnAnimNotify_Implementation( const UKRAnimNotify* notify )
{
	if( !HasAuthority() || !IsValid( notify ) )
	{
		return;
	}
	for( const FKRCreatureActionSpawnData& SpawnData : mSpawnData )
	{
		// The class must match exactly; a notify of a derived class does not trigger the entry. An
		// entry that also triggers on perform spawns both times.
		if( SpawnData.NotifyTriggers.Contains( notify->GetClass() ) )
		{
			TriggerSpawnData( SpawnData );
		}
	}
}

void UKRCreatureActionSpawnActor::TriggerSpawnData( const FKRCreatureActionSpawnData& spawnData )
{
	if( !HasAuthority() )
	{
		UE_LOG( LogAction, Error, TEXT( "%s - %s: TriggerSpawnData can only run on server. " ), *GetNameSafe( mCreature.Get() ), *GetClass()->GetName() );
		return;
	}
	if( spawnData.ActorTypesToSpawn.IsEmpty() )
	{
		UE_LOG( LogAction, Error, TEXT( "%s - %s: Attempted to trigger spawn data with no actor classes set. " ), *GetNameSafe( mCreature.Get() ),
			*GetClass()->GetName() );
		return;
	}
	const int32 Min = spawnData.NumToSpawn.Min;
	const int32 Range = FMath::Max( spawnData.NumToSpawn.Max - Min, 0 );
	// Every count in the range is equally likely: for 2 to 4, Range is 2, and a draw of 0.5 gives
	// 2 + 1 = 3. A draw of exactly 1 would give 2 + 3, which the inner Min limits to 4. A Max
	// below Min makes Range 0, so Min is used.
	const int32 Num = Min + FMath::Min( FMath::TruncToInt( FMath::FRand() * static_cast<float>( Range + 1 ) ), Range );
	for( int32 Index = 0; Index < Num; ++Index )
	{
		SpawnActor( spawnData );
	}
}

void UKRCreatureActionSpawnActor::SpawnActor( const FKRCreatureActionSpawnData& spawnData )
{
	const int32 NumClasses = spawnData.ActorTypesToSpawn.Num();
	// Drawn per actor, so one trigger can mix classes. The list must not be empty, which
	// TriggerSpawnData has checked.
	const int32 Index = FMath::Min( FMath::TruncToInt( static_cast<float>( NumClasses ) * FMath::FRand() ), NumClasses - 1 );
	UClass* const ActorClass = spawnData.ActorTypesToSpawn[ Index ];
	if( !ActorClass )
	{
		UE_LOG( LogAction, Error, TEXT( "%s - %s: Attempted to spawn actor of null class. " ), *GetNameSafe( mCreature.Get() ), *GetClass()->GetName() );
		// An empty slot uses up one of the drawn count; no other class is tried in its place.
		return;
	}
	FActorSpawnParameters Parameters;
	Parameters.Owner = mCreature.Get();
	mCreature->GetWorld()->SpawnActor<AActor>( ActorClass, mCreature->GetActorTransform(), Parameters );
}
