/*
 * Checks that storage containers move their items into the central storage at the right pace, stop
 * at its limit, and show clients the same state as the server. A test opens a world, spawns a
 * container with a stack, lets time pass and compares what is left with what has arrived. An
 * upload takes two seconds by default, and the expected numbers rest on that unless a test sets
 * its own time.
 */
#include "CostsFixture.h"

#include "Buildables/KRCentralStorageContainer.h"
#include "Net/NetSocket.h"
#include "Progression/KRUnlockSubsystem.h"
#include "SeedOf.h"
#include "ValueOf.h"

namespace
{
	class FContainerTest : public FCostsFixture
	{
	public:
		static AKRCentralStorageContainer* SpawnContainer(UWorld* World, const FInventoryStack& Stack, double X = 1000.0)
		{
			AKRCentralStorageContainer* Container = SpawnBuilding<AKRCentralStorageContainer>(World, TEXT("Inventory/Build_Uplink"), FVector(X, 0, 0));
			Container->GetStorageInventory()->AddStack(Stack);
			return Container;
		}
	};
}

TEST_F(FContainerTest, ManyContainersUploadExactlyWhatTheTimeCoversInLongFrames)
{
	// A frame has four sub-steps. The later ones all post a task, but the frame covers only one or two uploads.
	constexpr float Frame = 0.1875f, TimeToUpload = 0.125f;
	constexpr int32 NumContainers = 300, NumFrames = 20;
	UKRCentralStorageSettings* Settings = ChangeDefaults<UKRCentralStorageSettings>();
	Settings->mDefaultTimeToUpload = TimeToUpload;
	Settings->mDefaultItemStackLimit = 1000;
	FTestWorld& World = Open();
	TArray<AKRCentralStorageContainer*> Containers;
	for (int32 Index = 0; Index < NumContainers; ++Index)
	{
		Containers.Add(SpawnContainer(World, FInventoryStack(1 + Index % 50, TinOre), 1000.0 + 500.0 * Index));
	}
	EXPECT_EQ(StorageOf(World).GetCentralStorageContainers().Num(), NumContainers);

	for (int32 Index = 0; Index < NumFrames; ++Index)
	{
		Tick(Frame);
	}
	// A last tiny frame lets finished work arrive, but adds too little time for another upload.
	Tick(0.001f);

	int32 Expected = 0;
	for (int32 Index = 0; Index < NumContainers; ++Index)
	{
		// The time covers 20 * 0.1875 / 0.125 = 30 uploads, so a container with 50 items keeps 20
		// and one with 10 is emptied. These fractions are exact in binary, so the cast does not
		// lose an upload.
		const int32 NumUploaded = FMath::Min(1 + Index % 50, int32(NumFrames * Frame / TimeToUpload));
		ASSERT_EQ(Containers[Index]->GetStorageInventory()->GetNumItems(TinOre), 1 + Index % 50 - NumUploaded) << Index;
		Expected += NumUploaded;
	}
	EXPECT_EQ(StorageOf(World).GetNumItemsFromCentralStorage(TinOre), Expected);
}

TEST_F(FContainerTest, RestsAtTheLimitAndGoesOnWhenThereIsRoom)
{
	FTestWorld& World = Open();
	// One item fits below the limit of 200, so four of the five stay in the container.
	Store(World, TinOre, 199);
	AKRCentralStorageContainer* Container = SpawnContainer(World, FInventoryStack(5, TinOre));
	Advance(5.0);
	EXPECT_EQ(StorageOf(World).GetNumItemsFromCentralStorage(TinOre), 200);
	EXPECT_FALSE(Container->IsUploadingToCentralStorage());
	EXPECT_LT(Container->GetCentralStorageUploadProgress(), 0.f);

	StorageOf(World).TryRemoveItemsFromCentralStorage(TinOre, 100);
	Advance(2.5);
	// In 2.5 seconds one more item leaves, which takes the four down to three.
	EXPECT_EQ(Container->GetStorageInventory()->GetNumItems(TinOre), 3);

	Container->Destroy();
	EXPECT_FALSE(StorageOf(World).IsCentralStorageBuilt());
}

TEST_F(FContainerTest, IsKnownToEveryPlayerWhoJoinsBesideIt)
{
	FTestWorld& Server = Open();
	SpawnContainer(Server, FInventoryStack());
	for (int32 Seed = 1; Seed <= 20; ++Seed)
	{
		// The seeds vary which packets are lost or late while a client joins, so the state must
		// not depend on one lucky order of arrival.
		NetSockets::SetLocalConditions({ .Delay = 0.03, .Jitter = 0.1, .Loss = 0.4, .Seed = SeedOf(Seed) });
		FTestWorld& Client = OpenClient(Server);
		NetSockets::SetLocalConditions(FNetLineConditions());
		Advance(3.0);
		EXPECT_TRUE(StorageOf(Client).IsCentralStorageBuilt()) << "with the seed " << Seed;
		CloseWorld(Client);
	}
}

TEST_F(FContainerTest, ShowsWhetherItUploadsAlsoToPlayersWhoHaveNotOpenedIt)
{
	FTestWorld& Server = Open();
	AKRCentralStorageContainer* const Container = SpawnContainer(Server, FInventoryStack());
	FTestWorld& Client = OpenClient(Server);
	Advance(3.0);
	const auto* const Shown = FindActor<AKRCentralStorageContainer>(Client);
	// The second round shows that the flag reaches the client again after it has been cleared
	// once.
	for (int32 Round = 0; Round < 2; ++Round)
	{
		Container->GetStorageInventory()->AddStack(FInventoryStack(1, TinOre));
		Advance(1.0);
		EXPECT_TRUE(Shown->IsUploadingToCentralStorage());
		Advance(2.0);
		EXPECT_FALSE(Shown->IsUploadingToCentralStorage());
	}
}

TEST_F(FContainerTest, TellsAllPlayersHowLongAnUploadTakes)
{
	FTestWorld& Server = Open();
	AKRCentralStorageContainer* const Container = SpawnContainer(Server, FInventoryStack());
	FTestWorld& Client = OpenClient(Server);
	Advance(3.0);
	// The change falls between the two joins: the first client must be told of it, and the
	// latecomer must get the new value at the start.
	AKRUnlockSubsystem::Get(Server)->UnlockCentralStorageUploadSpeed(25.f);
	FTestWorld& Latecomer = OpenClient(Server);
	Advance(1.0);
	for (const FTestWorld* const World : { &Client, &Latecomer })
	{
		EXPECT_EQ(ValueOf<float>(FindActor<AKRCentralStorageContainer>(*World), TEXT("mTimeToUpload")), ValueOf<float>(Container, TEXT("mTimeToUpload")));
	}
}

TEST_F(FContainerTest, KeepsItsProgressOverARestart)
{
	FTestWorld& World = Open();
	SpawnContainer(World, FInventoryStack(5, TinOre));
	Advance(1.5);

	FTestWorld& Loaded = Restart(World);
	// 1.5 of 2 seconds make 0.75. The 0.7 seconds below finish the upload only if that progress
	// was saved.
	EXPECT_NEAR(FindActor<AKRCentralStorageContainer>(Loaded)->GetCentralStorageUploadProgress(), 0.75f, 0.03f);
	Advance(0.7);
	EXPECT_EQ(StorageOf(Loaded).GetNumItemsFromCentralStorage(TinOre), 1);
}
