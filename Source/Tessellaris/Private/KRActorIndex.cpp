#include "KRActorIndex.h"

#include "Engine/Level.h"
#include "Engine/World.h"
#include "GameFramework/Actor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRActorIndex )

void UKRActorIndex::Initialize( FSubsystemCollectionBase& collection )
{
	Super::Initialize( collection );
	// The world broadcasts this as soon as the actor is in its level. OnActorSpawned comes later, after actors that this one spawns in its BeginPlay.
	GetWorld()->AddOnActorPreSpawnInitialization( FOnActorSpawned::FDelegate::CreateUObject( this, &UKRActorIndex::OnActorSpawned ) );
}

void UKRActorIndex::OnActorSpawned( AActor* actor )
{
	for( auto Entry = mActorsByClass.CreateIterator(); Entry; ++Entry )
	{
		const UClass* const Class = Entry->Key.ResolveObjectPtr();
		if( !Class )
		{
			Entry.RemoveCurrent(); // It was a class of the content, and has been collected.
		}
		else if( TArray<TWeakObjectPtr<AActor>>* const Actors = actor->IsA( Class ) ? Entry->Value.Find( actor->GetLevel() ) : nullptr )
		{
			Actors->Add( actor );
		}
	}
}

void UKRActorIndex::FindOfClass( const UWorld* world, UClass* actorClass, TFunctionRef<void( AActor* )> addActor )
{
	UKRActorIndex* const Index = UWorld::GetSubsystem<UKRActorIndex>( world );
	if( !Index )
	{
		return;
	}
	FActorsByLevel& Known = Index->mActorsByClass.FindOrAdd( actorClass );
	FActorsByLevel Visible;
	for( const ULevel* const Level : world->GetLevels() )
	{
		if( !Level || !Level->bIsVisible )
		{
			continue;
		}
		TArray<TWeakObjectPtr<AActor>>& Actors = Visible.Add( Level );
		if( TArray<TWeakObjectPtr<AActor>>* const KnownActors = Known.Find( Level ) )
		{
			Actors = MoveTemp( *KnownActors );
		}
		else
		{
			Actors.Append( Level->Actors.FilterByPredicate( [ actorClass ]( const AActor* actor ) { return actor && actor->IsA( actorClass ); } ) );
		}
		Actors.RemoveAll( []( const TWeakObjectPtr<AActor>& actor ) { return !actor.IsValid(); } );
		for( const TWeakObjectPtr<AActor>& Actor : Actors )
		{
			if( !Actor->IsPendingKillPending() )
			{
				addActor( Actor.Get() );
			}
		}
	}
	Known = MoveTemp( Visible ); // This forgets the levels that have left the world.
}
