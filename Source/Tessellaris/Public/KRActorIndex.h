#pragma once

#include "Subsystems/WorldSubsystem.h"
#include "Templates/SubclassOf.h"
#include "UObject/ObjectKey.h"
#include "KRActorIndex.generated.h"

class AActor;
class ULevel;

/**
 * Finds the actors of a class without a visit to all others. A TActorIterator takes several milliseconds in a large factory, so use this for searches while
 * the game is played.
 *
 * Only the first search for a class visits all actors of a level. From then on, the index notes each new actor of that class.
 */
UCLASS()
class TESSELLARIS_API UKRActorIndex : public UWorldSubsystem
{
	GENERATED_BODY()

public:
	/**
	 * Returns the actors that a TActorIterator would visit, in the same order. Returns none for a null world, or one in which nobody plays. Call it only on the
	 * game thread.
	 */
	template<class ActorType> static TArray<ActorType*> Find( const UWorld* world, TSubclassOf<ActorType> actorClass = ActorType::StaticClass() )
	{
		TArray<ActorType*> Actors;
		FindOfClass( world, actorClass, [ &Actors ]( AActor* actor ) { Actors.Add( static_cast<ActorType*>( actor ) ); } );
		return Actors;
	}

	void Initialize( FSubsystemCollectionBase& collection ) override;

private:
	using FActorsByLevel = TMap<TObjectKey<ULevel>, TArray<TWeakObjectPtr<AActor>>>;

	/** The function may neither spawn nor destroy actors. */
	static void FindOfClass( const UWorld* world, UClass* actorClass, TFunctionRef<void( AActor* )> addActor );
	void OnActorSpawned( AActor* actor );

	/** For each class that was searched for, the actors of the levels that were visible then. Within a level, they have the order of ULevel::Actors. */
	TMap<TObjectKey<UClass>, FActorsByLevel> mActorsByClass;
};
