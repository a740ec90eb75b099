/*
 * Walks a world's actors, filtered by class, pending destruction and level visibility.
 * Construction already advances to the first match, and each increment resumes from the stored
 * level and actor indices. A null current actor means the end, which lets TActorRange use an
 * iterator without a world as its end for range-based loops.
 */
#pragma once

#include "CoreMinimal.h"
#include "Engine/Level.h"
#include "Engine/World.h"
#include "GameFramework/Actor.h"

enum class EActorIteratorFlags
{
	AllActors = 0,
	SkipPendingKill = 1,
	OnlySelectedActors = 2,
	OnlyActiveLevels = 4,
};
ENUM_CLASS_FLAGS(EActorIteratorFlags)

/**
 * Iterates over the actors of a class in a world's visible levels, level by level and in the order of the actors in each. Actors that are spawned
 * during the iteration in levels not yet reached are visited too.
 */
template<class ActorType = AActor> class TActorIterator
{
public:
	explicit TActorIterator(const UWorld* InWorld, TSubclassOf<ActorType> InClass = ActorType::StaticClass(),
		EActorIteratorFlags InFlags = EActorIteratorFlags::OnlyActiveLevels | EActorIteratorFlags::SkipPendingKill)
		: World(InWorld)
		, Class(InClass ? *InClass : ActorType::StaticClass())
		, bAnyClass(Class == AActor::StaticClass())
		, bSkipDead(EnumHasAnyFlags(InFlags, EActorIteratorFlags::SkipPendingKill))
		, bOnlyVisible(EnumHasAnyFlags(InFlags, EActorIteratorFlags::OnlyActiveLevels))
	{
		/* Without a world the iterator is at its end from the start, and must not be incremented,
		   since that dereferences World. */
		if (World)
		{
			++*this;
		}
	}

	ActorType* operator*() const { return static_cast<ActorType*>(Actor); }
	ActorType* operator->() const { return static_cast<ActorType*>(Actor); }
	explicit operator bool() const { return Actor != nullptr; }
	/* Positions are ignored, so an exhausted iterator equals one built with a null world. */
	bool operator!=(const TActorIterator& Other) const { return Actor != Other.Actor; }
	bool operator==(const TActorIterator& Other) const { return Actor == Other.Actor; }

	TActorIterator& operator++()
	{
		Actor = nullptr;
		while (LevelIndex < World->GetNumLevels())
		{
			const ULevel* Level = World->GetLevel(LevelIndex);
			if (Level && (!bOnlyVisible || Level->bIsVisible))
			{
				/* Num is read again at each step, so actors appended to the current level are
				   reached too. */
				while (++ActorIndex < Level->Actors.Num())
				{
					AActor* Candidate = Level->Actors[ActorIndex];
					if (Candidate && (bAnyClass || Candidate->IsA(Class)) && !(bSkipDead && Candidate->IsPendingKillPending()))
					{
						Actor = Candidate;
						return *this;
					}
				}
			}
			++LevelIndex;
			/* The loop increments before it reads, so -1 makes the next level start at index 0. */
			ActorIndex = -1;
		}
		return *this;
	}

private:
	const UWorld* World;
	UClass* Class;
	AActor* Actor = nullptr;
	int32 LevelIndex = 0;
	int32 ActorIndex = -1;
	/* Initialised from Class, so it must stay declared after it. */
	bool bAnyClass;
	bool bSkipDead;
	bool bOnlyVisible;
};

using FActorIterator = TActorIterator<AActor>;

template<class ActorType> class TActorRange
{
public:
	explicit TActorRange(const UWorld* InWorld, TSubclassOf<ActorType> InClass = ActorType::StaticClass(),
		EActorIteratorFlags InFlags = EActorIteratorFlags::OnlyActiveLevels | EActorIteratorFlags::SkipPendingKill)
		: First(InWorld, InClass, InFlags)
		, Last(nullptr)
	{}
	const TActorIterator<ActorType>& begin() const { return First; }
	const TActorIterator<ActorType>& end() const { return Last; }

private:
	TActorIterator<ActorType> First, Last;
};
