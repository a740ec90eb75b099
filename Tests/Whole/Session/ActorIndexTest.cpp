/*
 * Spawns and destroys actors, shows and hides a level, and collects garbage in 400 random steps.
 * After each step the index must give the same actors as a plain search through the world, for
 * native classes, for a class made at run time and for all actors.
 */
#include "SeedOf.h"
#include "WorldFixture.h"

#include "Audio/KRAmbientVolume.h"
#include "Containers/StringConv.h"
#include "Engine/Level.h"
#include "Engine/LevelStreaming.h"
#include "Engine/PlayerStartPIE.h"
#include "EngineUtils.h"
#include "KRActorIndex.h"
#include "Math/RandomStream.h"
#include "UObject/ContentClass.h"
#include "UObject/Package.h"
#include "UObject/StrongObjectPtr.h"

namespace
{
	template<class T> void ExpectAllAreFound(UWorld* World, TSubclassOf<T> Class = T::StaticClass())
	{
		TArray<T*> All;
		for (T* const Actor : TActorRange<T>(World, Class))
		{
			All.Add(Actor);
		}
		// Comparing the arrays checks the order as well as the content.
		EXPECT_TRUE(UKRActorIndex::Find<T>(World, Class) == All) << TCHAR_TO_UTF8(*Class->GetName()) << ": " << All.Num();
	}

	UClass* MakePlayerStartClass(int32 Number)
	{
		const FString Name = FString::Printf(TEXT("Start_%d"), Number);
		// Each number needs to be new, since it names both the package and the class.
		return FContentClassBuilder(CreatePackage(*(TEXT("/TestClasses/") + Name)), *Name, APlayerStart::StaticClass()).Finish();
	}

	using ActorIndex = FWorldFixture;

	TEST_F(ActorIndex, FindsWhatASearchAmongAllActorsFindsAndInTheSameOrder)
	{
		UWorld* const World = OpenWorld(TEXT("/Tests/Maps/Reedbeds")).Get();
		ULevelStreaming* const Beside = World->GetLevelStreamingForPackageName(TEXT("/Tests/Maps/ReedbedsBeside"));
		TStrongObjectPtr<UClass> ContentClass(MakePlayerStartClass(0));
		FRandomStream Random(SeedOf(1));
		// Weak pointers turn null when an actor is destroyed or goes with its level; drawing such
		// an entry only ticks.
		TArray<TWeakObjectPtr<AActor>> Spawned;
		for (int32 Step = 0; Step < 400 && !HasFailure(); ++Step)
		{
			SCOPED_TRACE(Step);
			switch (Random.RandHelper(9))
			{
			case 0:
				Beside->SetShouldBeVisible(!Beside->ShouldBeVisible());
				// A visible level must be loaded too; a hidden one stays loaded half of the time,
				// so all three states occur.
				Beside->SetShouldBeLoaded(Beside->ShouldBeVisible() || Random.RandHelper(2) == 0);
				// The change has to be complete before the comparison.
				World->BlockTillLevelStreamingCompleted();
				break;
			case 1: CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS); break;
			case 2: ContentClass.Reset(MakePlayerStartClass(Step + 1)); break; // The old one is collected once its last actor has gone.
			case 3:
			case 4:
				if (AActor* const Actor = Spawned.IsEmpty() ? nullptr : Spawned[Random.RandHelper(Spawned.Num())].Get())
				{
					Actor->Destroy();
				}
				Tick(); // The level closes the gap.
				break;
			default:
				UClass* const Classes[] = { APlayerStart::StaticClass(), APlayerStartPIE::StaticClass(), AKRAmbientVolume::StaticClass(), ContentClass.Get() };
				FActorSpawnParameters Parameters;
				// Any level that the world has now may get the actor, also the one beside.
				Parameters.OverrideLevel = World->GetLevel(Random.RandHelper(World->GetNumLevels()));
				Spawned.Add(World->SpawnActor(Classes[Random.RandHelper(4)], nullptr, nullptr, Parameters));
			}
			ExpectAllAreFound<APlayerStart>(World);
			ExpectAllAreFound<APlayerStart>(World, ContentClass.Get());
			ExpectAllAreFound<AKRAmbientVolume>(World);
			ExpectAllAreFound<AActor>(World);
		}
	}
}
