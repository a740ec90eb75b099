/*
 * Checks that fog of war, once cleared, stays cleared on server and client, and that world bounds
 * and map areas match their locations. The fog tests move a player, place a building or vehicle,
 * or draw circles, and then compare the red bytes of the raw images, where a higher value is
 * clearer. Painting and the transfer to a client take time, so Advance has to run before an image
 * is read. The last two tests run standalone and use the capture actor and the area texture
 * instead.
 */
#include "Character/KRCharacterPlayer.h"
#include "Engine/Texture2D.h"
#include "Map/KRMapArea.h"
#include "Map/KRMapAreaTexture.h"
#include "Map/KRMapFunctionLibrary.h"
#include "Map/KRMinimapCaptureActor.h"
#include "MapFixture.h"
#include "Math/RandomStream.h"
#include "PowerGrid.h"
#include "Walkers.h"
#include "SeedOf.h"

namespace
{
	class Fog : public FMapFixture
	{
	public:
		/** Returns the red byte of each pixel. */
		static TArray<uint8> GetImage(UWorld* World)
		{
			const TArray<uint8>& Data = MapOf(World).GetFogOfWarRawData();
			TArray<uint8> Image;
			// A pixel has four bytes with red as the third, so the result holds one entry per
			// pixel, at row * 512 + column.
			for (int32 Red = 2; Red < Data.Num(); Red += 4)
			{
				Image.Add(Data[Red]);
			}
			return Image;
		}

		/** Returns how many pixels of the new image are darker than they were, by more than the tolerance. */
		static int32 CountDarker(const TArray<uint8>& New, const TArray<uint8>& Old, int32 Tolerance = 0)
		{
			// Images of different sizes count as MAX_int32 darker pixels, so a missing or cut
			// image fails a test instead of passing through an empty loop.
			int32 Num = New.Num() == Old.Num() ? 0 : MAX_int32;
			for (int32 Pixel = 0; Num != MAX_int32 && Pixel < New.Num(); ++Pixel)
			{
				// The sum is an int, so 255 + 1 does not wrap to 0.
				Num += New[Pixel] + Tolerance < Old[Pixel];
			}
			return Num;
		}
		static int32 CountClear(const TArray<uint8>& Image)
		{
			return Image.FilterByPredicate([](uint8 Red) { return Red > 0; }).Num();
		}

		void MoveTo(FTestWorld& Server, FTestWorld& Client, const FVector& Place)
		{
			FWalkerFixture::Place(PlayerOf(Client).GetCharacter(), Place);
			// The player has a character in each world, and both are moved. The lookup is for Ada,
			// so the client must have joined under that name.
			FWalkerFixture::Place(CastChecked<ACharacter>(StateOf(Server, TEXT("Ada"))->GetPawn()), Place);
			Advance(0.5);
		}
	};
}

TEST_F(Fog, NeverComesBackThroughJoinsRestartsAndBothWaysOfPainting)
{
	FRandomStream Random(SeedOf(5));
	FTestWorld* Server = &Open();
	TArray<uint8> Clearest = GetImage(*Server);
	EXPECT_EQ(CountClear(Clearest), 0);
	for (int32 Round = 0; Round < 4; ++Round)
	{
		// Even rounds paint with the asynchronous way off, odd ones with it on.
		SetConsoleVariable(TEXT("Map.EnableASyncFOWCalculations"), Round % 2 ? TEXT("1") : TEXT("0"));
		FTestWorld& Client = Connect(*Server, TEXT("Ada"));
		TArray<uint8> ClearestOfClient = GetImage(Client);
		const int32 NumBefore = CountClear(Clearest);
		for (int32 Step = 0; Step < 12; ++Step)
		{
			// The rounds move along X from -45000 to 45000 in steps of 30000, so each has fresh
			// fog to clear for the count below.
			MoveTo(*Server, Client, FVector(Round * 30000 - 45000, Random.RandRange(-45, 45) * 1000, 0));
			const TArray<uint8> Image = GetImage(*Server), ImageOfClient = GetImage(Client);
			ASSERT_EQ(CountDarker(Image, Clearest) + CountDarker(ImageOfClient, ClearestOfClient), 0) << Round << ": " << Step;
			// Each image becomes the measure for the next step, so a pixel that darkens between
			// two steps is caught.
			Clearest = Image;
			ClearestOfClient = ImageOfClient;
		}
		EXPECT_GT(CountClear(Clearest), NumBefore + 100);
		Advance(10);
		// The two ways of painting round differently, so a shade may differ by one where only the server has painted in both.
		EXPECT_EQ(CountDarker(GetImage(Client), Clearest, 1), 0) << "The client lacks what the server has cleared.";
		CloseWorld(Client);
		// The server may have painted during the wait, so its image is read again before the
		// restart replaces the world.
		Clearest = GetImage(*Server);
		Server = &Restart(*Server);
		ASSERT_EQ(CountDarker(GetImage(*Server), Clearest), 0) << "After restart " << Round;
	}
}

TEST_F(Fog, ClearsAroundASpireForEverybodyOnceThatHasPower)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = Connect(Server, TEXT("Ada"));
	Advance(5);
	const FVector Site(-30000, 2000, 0);
	AKRBuildable* const Spire = SpawnBuilding(Server, TEXT("Map/Build_WatchSpire"), Site);
	Advance(3);
	const FVector2D Center = MapOf(Server).GetMapPositionFromWorldLocation(Site);
	// This pixel lies in the spire's row, 19000 units to the left. The distance must not exceed
	// the column, or the index would slip into the row above.
	const int32 Edge = int32(Center.Y) * 512 + int32(Center.X) - int32(MapOf(Server).GetMapDistanceFromWorldDistance(19000));
	EXPECT_LT(GetImage(Server)[Edge], 255);

	Wire(SpawnPowerSource(Server, FVector(0, 0, 5000), 1000.f), Spire);
	Advance(8);
	EXPECT_EQ(GetImage(Server)[Edge], 255);
	EXPECT_EQ(GetImage(Client)[Edge], 255);

	// A spire that is at work when the game is saved goes on at once, without starting anew. It must clear a fog that did not survive.
	CloseWorld(Client);
	// With the image emptied before the restart, a clear pixel afterwards must come from new
	// painting.
	SetValue(&MapOf(Server), TEXT("mFogOfWarRawData"), TArray<uint8>());
	FTestWorld& Later = Restart(Server);
	Wire(SpawnPowerSource(Later, FVector(0, 0, 9000), 1000.f), FindBuildableAt(Later, Site));
	Advance(8);
	EXPECT_EQ(GetImage(Later)[Edge], 255);
}

TEST_F(Fog, AStorkClearsABroadWay)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = Connect(Server, TEXT("Ada"));
	const FVector Site(-30000, 2000, 3000);
	Server->SpawnActor<AActor>(LoadContentClass(TEXT("Drones/Vehicle_TinStork")), Site, FRotator::ZeroRotator);
	Advance(5);
	const FVector2D Beside = MapOf(Server).GetMapPositionFromWorldLocation(Site + FVector(0, 10000, 0));
	EXPECT_GT(GetImage(Server)[int32(Beside.Y) * 512 + int32(Beside.X)], 0);
	EXPECT_GT(GetImage(Client)[int32(Beside.Y) * 512 + int32(Beside.X)], 0);
}

TEST_F(Fog, AnImageOfTheWrongSizeIsReplacedOrDropped)
{
	FTestWorld* Server = &Open();
	SetValue(&MapOf(*Server), TEXT("mFogOfWarRawData"), TArray<uint8>{ 1, 2, 3 });
	{
		FLogLines Log;
		Server = &Restart(*Server);
		EXPECT_EQ(Log.Count(TEXT("The saved fog of war has 3 bytes")), 1);
	}
	EXPECT_EQ(CountClear(GetImage(*Server)), 0);

	// Nonsense from the server must not spoil the transfer that follows it.
	MapOf(*Server).DrawCircle(FVector2D(100, 100), 30.f, 0.f, false);
	// The client joins after the circle is drawn, so it must get it with the existing image.
	FTestWorld& Client = Connect(*Server, TEXT("Ada"));
	Advance(5);
	const TArray<uint8> Image = GetImage(Client);
	EXPECT_EQ(Image[100 * 512 + 100], 255);
	MapOf(Client).SyncFogOfWarChanges({ 9, 9, 9, 9, 9, 9, 9, 9 }, 8);
	MapOf(*Server).DrawCircle(FVector2D(400, 400), 30.f, 0.f, false);
	// Repeated requests must neither undo the client's image nor keep the second circle from
	// arriving.
	for (int32 Request = 0; Request < 100; ++Request)
	{
		PlayerOf(Client).Server_RequestFogOfWarData();
	}
	Advance(5);
	EXPECT_EQ(CountDarker(GetImage(Client), Image), 0);
	EXPECT_EQ(GetImage(Client)[400 * 512 + 400], 255);
}

TEST_F(Fog, TheBoundsOfTheWorldDoNotDependOnHowItsCaptureIsTurned)
{
	FTestWorld& World = Open(FString(), { NM_Standalone });
	AKRMinimapCaptureActor* const Capture = UKRMapFunctionLibrary::GetMinimapCaptureActor(World);
	for (const double Yaw : { -90.0, 0.0, 90.0, 180.0 })
	{
		// The pitch keeps the capture looking down while the yaw changes, and the bounds must stay
		// the same square of 100000 units.
		Capture->SetActorRotation(FRotator(-90.0, Yaw, 0.0));
		FVector2D Min, Max;
		UKRMapFunctionLibrary::GetWorldBounds(World.Get(), Min, Max);
		EXPECT_TRUE(Min.Equals(FVector2D(-50000, -50000), 1.0) && Max.Equals(FVector2D(50000, 50000), 1.0)) << Yaw << ": " << Min.X << " to " << Max.X;
	}
}

TEST_F(Fog, AreasReachTheEdgeOfTheMapAndShowWhereThePlayersHaveBeen)
{
	FTestWorld& World = Open(FString(), { NM_Standalone });
	AKRMinimapCaptureActor* const Capture = UKRMapFunctionLibrary::GetMinimapCaptureActor(World);
	UKRMapAreaTexture* const Areas = Capture->GetMapAreaTexture();
	ASSERT_TRUE(Areas);
	EXPECT_FALSE(Areas->GetMapAreaForWorldLocation(FVector::ZeroVector)) << "The image has no place yet.";
	Areas->InitMapAreaTexture(Capture);
	// Locations outside the map take the area at the nearest edge: X = 500000 gives the same as
	// 49999.
	const struct
	{
		FVector Location;
		const TCHAR* Area;
	} Cases[] = {
		{ FVector(0, 0, 0), TEXT("The Meadow") },
		{ FVector(-40000, -30000, 0), TEXT("The Old Diggings") },
		{ FVector(30000, 20000, 0), TEXT("The Far Shore") },
		{ FVector(30000, -20000, 0), TEXT("The Meadow") },
		// The last pixel of a row, and locations beyond each edge.
		{ FVector(49999, 30000, 0), TEXT("The Far Shore") },
		{ FVector(49999, 5000, 0), TEXT("The Far Shore") },
		{ FVector(500000, 30000, 0), TEXT("The Far Shore") },
		{ FVector(-500000, -500000, 0), TEXT("The Old Diggings") },
		{ FVector(-500000, 500000, 0), TEXT("The Meadow") },
	};
	for (const auto& Case : Cases)
	{
		EXPECT_EQ(UKRMapArea::GetAreaDisplayName(Areas->GetMapAreaForWorldLocation(Case.Location)).ToString(), Case.Area)
			<< testing::PrintToString(Case.Location.ToString());
	}

	Areas->InitFogOfWarTexture(World);
	const auto CountVisited = [&]
	{
		// Of the 64 bytes counted here, those at zero stand for visited places.
		FByteBulkData& Pixels = Areas->GetFogOfWarTexture()->GetPlatformData()->Mips[0].BulkData;
		const uint8* const Bytes = static_cast<const uint8*>(Pixels.LockReadOnly());
		Pixels.Unlock();
		return int32(std::count(Bytes, Bytes + 64, 0));
	};
	EXPECT_EQ(CountVisited(), 0);
	World->GetGameState<AKRGameState>()->AddUniqueVisistedMapArea(LoadContentClass(TEXT("Map/Area_Diggings")));
	EXPECT_EQ(CountVisited(), 9);
	World->GetGameState<AKRGameState>()->AddUniqueVisistedMapArea(LoadContentClass(TEXT("Map/Area_Meadow")));
	// The Meadow adds 43 pixels to the 9 of the Diggings. The second init below must arrive at the
	// same 52 instead of starting unvisited.
	EXPECT_EQ(CountVisited(), 52);
	Areas->InitFogOfWarTexture(World);
	EXPECT_EQ(CountVisited(), 52);
}
