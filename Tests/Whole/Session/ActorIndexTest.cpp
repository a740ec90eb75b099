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

namespace
{
	template<class T> void ExpectAllAreFound(UWorld* World)
	{
		TArray<T*> All;
		for (T* const Actor : TActorRange<T>(World))
		{
			All.Add(Actor);
		}
		EXPECT_TRUE(UKRActorIndex::Find<T>(World) == All) << TCHAR_TO_UTF8(*T::StaticClass()->GetName()) << ": " << All.Num();
	}

	using ActorIndex = FWorldFixture;

	TEST_F(ActorIndex, FindsWhatASearchAmongAllActorsFindsAndInTheSameOrder)
	{
		UWorld* const World = OpenWorld(TEXT("/Tests/Maps/Reedbeds")).Get();
		ULevelStreaming* const Beside = World->GetLevelStreamingForPackageName(TEXT("/Tests/Maps/ReedbedsBeside"));
		UClass* const Classes[] = { APlayerStart::StaticClass(), APlayerStartPIE::StaticClass(), AKRAmbientVolume::StaticClass() };
		FRandomStream Random(SeedOf(1));
		TArray<TWeakObjectPtr<AActor>> Spawned;
		for (int32 Step = 0; Step < 400 && !HasFailure(); ++Step)
		{
			SCOPED_TRACE(Step);
			switch (Random.RandHelper(8))
			{
			case 0:
				Beside->SetShouldBeVisible(!Beside->ShouldBeVisible());
				Beside->SetShouldBeLoaded(Beside->ShouldBeVisible() || Random.RandHelper(2) == 0);
				World->BlockTillLevelStreamingCompleted();
				break;
			case 1: CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS); break;
			case 2:
			case 3:
				if (AActor* const Actor = Spawned.IsEmpty() ? nullptr : Spawned[Random.RandHelper(Spawned.Num())].Get())
				{
					Actor->Destroy();
				}
				Tick(); // The level closes the gap.
				break;
			default:
				FActorSpawnParameters Parameters;
				Parameters.OverrideLevel = World->GetLevel(Random.RandHelper(World->GetNumLevels()));
				Spawned.Add(World->SpawnActor(Classes[Random.RandHelper(3)], nullptr, nullptr, Parameters));
			}
			ExpectAllAreFound<APlayerStart>(World);
			ExpectAllAreFound<AKRAmbientVolume>(World);
			ExpectAllAreFound<AActor>(World);
		}
	}
}
