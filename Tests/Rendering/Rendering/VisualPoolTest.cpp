// The lights and meshes that pools draw for the buildings nearest to the player.

#include "Buildables/KRBuildableLightSource.h"
#include "Buildings.h"
#include "Components/InstancedStaticMeshComponent.h"
#include "Components/SpotLightComponent.h"
#include "Engine/Engine.h"
#include "FindActor.h"
#include "HAL/IConsoleManager.h"
#include "LocalPlayer.h"
#include "Math/RandomStream.h"
#include "Ports.h"
#include "Rendering/KRBackgroundThread.h"
#include "Rendering/PoolRoot.h"
#include "Resources/KRItemDescriptor.h"
#include "SeedOf.h"

namespace
{
	// The fixture keeps one standalone world and its player. OpenForPlayer fills both pointers and
	// must run before the other helpers, which dereference World or Controller. The distance and
	// light checks hold only after Settle, since what the pools draw lags behind the game.
	class VisualPool : public FBuildingFixture
	{
	protected:
		// Height above a lamp's actor location at which its light is expected. The tests add it to
		// the actor location to measure distances, and derive the light's reach and the shaft's
		// length from it.
		static constexpr double GlassHeight = 580.0;

		void OpenForPlayer()
		{
			World = &Open(FString(), { NM_Standalone });
			Controller = AddFloatingPlayer(*this, *World);
			Advance(1.0);
		}

		/** Lets the thread work until its components show what has happened before. */
		void Settle()
		{
			FKRBackgroundThread* const Thread = FKRBackgroundThread::Get(*World);
			ASSERT_NE(Thread, nullptr);
			for (int32 Frame = 0; Frame < 3; ++Frame) // The view is read, the components are chosen, and then they are updated.
			{
				Thread->WaitForCycle();
				Tick();
			}
		}

		AKRBuildableLightSource* SpawnLamp(const FVector& Location, bool bHasPower = true)
		{
			auto* const Lamp = SpawnBuilding<AKRBuildableLightSource>(*World, TEXT("Power/Build_YardLamp"), Location);
			GivePower(Lamp, bHasPower);
			return Lamp;
		}

		/** Sets a variable as the player's video settings do, which the console cannot override. */
		static void SetByVideoSettings(const TCHAR* Name, int32 Value) { IConsoleManager::Get().FindConsoleVariable(Name)->Set(Value, ECVF_SetByMask); }

		FVector GetView() const
		{
			FVector Location;
			FRotator Rotation;
			Controller->GetPlayerViewPoint(Location, Rotation);
			return Location;
		}

		/** Returns the visible components of exactly this class. */
		template<class T> TArray<T*> GetVisible() const
		{
			TArray<T*> Visible;
			for (UActorComponent* const Component : FindActor<APoolRoot>(*World)->Components)
			{
				// The class is compared exactly because UInstancedStaticMeshComponent derives from
				// UStaticMeshComponent. A plain cast would count the instanced component among the
				// light shafts.
				if (Component->GetClass() == T::StaticClass() && CastChecked<T>(Component)->IsVisible())
				{
					Visible.Add(CastChecked<T>(Component));
				}
			}
			return Visible;
		}

		FTestWorld* World = nullptr;
		APlayerController* Controller = nullptr;
	};
}

TEST_F(VisualPool, TheNearestLampsAreDrawnWhateverIsBuiltMovedOrConfigured)
{
	OpenForPlayer();
	FRandomStream Random(SeedOf(31));
	TArray<AKRBuildableLightSource*> Lamps;
	// Round 0 already replaces this number, since 0 % 7 is 0, so no check depends on the starting
	// value.
	int32 NumShafts = 20;
	for (int32 Round = 0; Round < 120; ++Round)
	{
		SCOPED_TRACE(Round);
		for (int32 Index = 0; Index < 3; ++Index)
		{
			const FVector Place(Random.FRandRange(-20000.0, 20000.0), Random.FRandRange(-20000.0, 20000.0), 8000 + Random.FRandRange(0.0, 100.0));
			Lamps.Add(SpawnLamp(Place, Random.FRand() < 0.8f));
		}
		// The guard keeps at least four lamps once there are that many. Round 0 ends with 3 lamps,
		// round 1 goes from 6 to 4, and after that each round gains one, so the last round checks
		// 122.
		for (int32 Index = 0; Index < 2 && Lamps.Num() > 4; ++Index)
		{
			const int32 Victim = Random.RandHelper(Lamps.Num());
			Lamps[Victim]->Destroy();
			Lamps.RemoveAtSwap(Victim);
		}
		AKRBuildableLightSource* const Switched = Lamps[Random.RandHelper(Lamps.Num())];
		Switched->SetLightEnabled(!Switched->IsLightEnabled());
		// Power follows the switch, so a lamp that was built without power can become lit here.
		// The expectations below ask IsLit instead of tracking both states.
		GivePower(Switched, Switched->IsLightEnabled());
		if (Round % 7 == 0)
		{
			// The result lies between 0 and 39, so a round may also demand that no shaft is drawn
			// at all.
			NumShafts = Random.RandHelper(40);
			SetByVideoSettings(TEXT("pool.light.lightshaft.count"), NumShafts);
		}
		Controller->GetPawn()->SetActorLocation(FVector(Random.FRandRange(-20000.0, 20000.0), Random.FRandRange(-20000.0, 20000.0), 8000));
		// Ticks until two views in a row agree to within 0.01. The lamps are chosen from a view
		// read in Settle, so a camera still in motion would not match the distances measured
		// below.
		for (FVector Before = FVector::ZeroVector; !Before.Equals(GetView(), 0.01);) // The camera follows the player in some frames.
		{
			Before = GetView();
			Tick();
		}
		Settle();

		constexpr double Range = 15000.0;
		TArray<double> Expected;
		int32 NumLit = 0;
		for (const AKRBuildableLightSource* const Lamp : Lamps)
		{
			const double Distance = FVector::Dist(GetView(), Lamp->GetActorLocation() + FVector(0, 0, GlassHeight));
			// Lit lamps count as instances up to 30000, but compete for a shaft only up to 15000.
			// One at 20000 therefore raises NumLit and stays out of Expected.
			NumLit += Lamp->IsLit() && Distance <= 2 * Range;
			if (Lamp->IsLit() && Distance <= Range)
			{
				Expected.Add(Distance);
			}
		}
		Expected.Sort();
		// After the ascending sort, cutting the tail leaves the nearest lamps. With 12 in range
		// and 5 shafts the five smallest distances remain; with 3 in range nothing is cut.
		Expected.SetNum(FMath::Min(Expected.Num(), NumShafts));

		TArray<double> Drawn;
		for (const UStaticMeshComponent* const Shaft : GetVisible<UStaticMeshComponent>())
		{
			Drawn.Add(FVector::Dist(GetView(), Shaft->GetComponentLocation()));
		}
		// Sorting both lists pairs them by distance, so it does not matter which component draws
		// which lamp.
		Drawn.Sort();
		// A difference in number must end the test here, because the loop below reads both arrays
		// at the same index.
		ASSERT_EQ(Drawn.Num(), Expected.Num());
		for (int32 Index = 0; Index < Drawn.Num(); ++Index)
		{
			ASSERT_NEAR(Drawn[Index], Expected[Index], 0.1);
		}
		// The instanced component is expected to stay visible even with no instances, as the check
		// after the last lamp is gone also shows, so index 0 exists.
		ASSERT_EQ(GetVisible<UInstancedStaticMeshComponent>()[0]->GetInstanceCount(), NumLit);
	}
	for (AKRBuildableLightSource* const Lamp : Lamps)
	{
		Lamp->Destroy();
	}
	Settle();
	EXPECT_TRUE(GetVisible<UStaticMeshComponent>().IsEmpty() && GetVisible<USpotLightComponent>().IsEmpty());
	EXPECT_EQ(GetVisible<UInstancedStaticMeshComponent>()[0]->GetInstanceCount(), 0);
}

TEST_F(VisualPool, ALampShinesOnTheGroundInItsColourWhileItIsLit)
{
	OpenForPlayer();
	const FVector Ground = FVector(2000, -6000, 0);
	Controller->GetPawn()->SetActorLocation(Ground + FVector(500, 0, 200));
	AKRBuildableLightSource* const Lamp = SpawnLamp(Ground);
	Settle();
	ASSERT_EQ(GetVisible<USpotLightComponent>().Num(), 1);
	// This pointer is used to the end of the test, so the pool has to go on drawing the single
	// lamp with the same component.
	const USpotLightComponent* const Light = GetVisible<USpotLightComponent>()[0];
	EXPECT_TRUE(Light->GetForwardVector().Equals(FVector::DownVector, 0.001));
	// 580 + 500 gives 1080, and the tolerance accepts 1020 to 1140.
	EXPECT_NEAR(Light->AttenuationRadius, GlassHeight + 500.0, 60.0) << "it reaches the ground and a little further";
	EXPECT_EQ(Light->Intensity, 20.f);
	EXPECT_EQ(Light->LightColor, FColor::White);
	EXPECT_NEAR(GetVisible<UStaticMeshComponent>()[0]->GetComponentScale().Z, GlassHeight / 100.0, 0.6);

	// A platform below the lamp shortens its light, whether it has an actor or not.
	for (const auto& [Platform, Height] : { std::pair(TEXT("Architecture/Build_Slab"), 200.0), { TEXT("Architecture/Build_SolidSlab"), 400.0 } })
	{
		SpawnBuilding(*World, Platform, Ground + FVector(0, 0, Height));
		Settle();
		// The bound is 880 for the platform at 200 and 680 for the one at 400. The second is
		// tighter, so the light must react to the higher platform although the lower one still
		// stands.
		EXPECT_LT(Light->AttenuationRadius, GlassHeight + 500.0 - Height) << Height;
	}
	SetConsoleVariable(TEXT("pool.EnvironmentAware"), TEXT("1"));
	FindBuildableAt(*World, Ground + FVector(0, 0, 400))->Destroy();
	Settle();
	// The platform at 200 remains, so the full reach does not come back. The bound of 680 is the
	// one that the radius had to stay below while the upper platform stood, so passing it proves
	// that the light has grown.
	EXPECT_GT(Light->AttenuationRadius, GlassHeight + 100.0) << "the upper platform is gone";
	Lamp->SetLightControlData({ 2, 0.5f, false });
	Settle();
	EXPECT_EQ(Light->Intensity, 15.f);
	// The lamp reports a linear colour; passing true converts it to sRGB, which is how a light
	// component stores its colour.
	EXPECT_EQ(Light->LightColor, Lamp->GetCurrentLightColor().ToFColor(true));

	SetConsoleVariable(TEXT("pool.light.relevancyMultiplier"), TEXT("0.5"));
	SetByVideoSettings(TEXT("pool.light.shadowquality"), 1);
	Settle();
	EXPECT_EQ(Light->MaxDrawDistance, 25000.f);
	EXPECT_TRUE(Light->bUseRayTracedDistanceFieldShadows);
	EXPECT_FALSE(Light->CastShadows);

	Lamp->SetBuildableHiddenInGame(true);
	Settle();
	EXPECT_FALSE(Light->IsVisible());
	// Power is cut while the lamp is hidden, so that showing it again tests the missing power
	// alone.
	GivePower(Lamp, false);
	Lamp->SetBuildableHiddenInGame(false);
	Settle();
	EXPECT_FALSE(Light->IsVisible()) << "it is shown, but has no power";
	GivePower(Lamp, true);
	Settle();
	EXPECT_TRUE(Light->IsVisible());
	IKRDismantleInterface::Execute_Dismantle(Lamp);
	Settle();
	EXPECT_FALSE(Light->IsVisible());
}

TEST_F(VisualPool, LampsStayLitWhenAJourneyFails)
{
	OpenForPlayer();
	// The lamp stands at the camera itself, so its distance cannot keep it from being drawn.
	SpawnLamp(GetView());
	FString Error;
	// The map does not exist, so the call has to report a failure, and the current world must
	// survive it, because Settle goes on using World.
	EXPECT_EQ(GEngine->Browse(World->GetContext(), FURL(TEXT("/Game/Maps/Nowhere")), Error), EBrowseReturnVal::Failure);
	Settle();
	EXPECT_EQ(GetVisible<USpotLightComponent>().Num(), 1);
}

TEST_F(VisualPool, TheThreadAddsUpWhatIsProduced)
{
	OpenForPlayer();
	UClass* const Plate = LoadContentClass(TEXT("Items/Desc_TinPlate"));
	for (const uint64 Amount : { 3, 4 })
	{
		FKRBackgroundThread::EnqueueProductionEntry(Plate, Amount, 0.f, Controller);
	}
	Settle();
	// Settle ends with a tick, so one more cycle is awaited before the totals are read. The two
	// entries of 3 and 4 must have been added up to 7, not replaced by the later one.
	FKRBackgroundThread::Get(*World)->WaitForCycle();
	EXPECT_EQ(FKRBackgroundThread::Get(*World)->GetProductionTotals().FindRef(Plate), 7u);
}

TEST_F(VisualPool, EachClientHasAThreadOfItsOwnAndAServerHasNone)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = OpenClient(Server);
	SpawnBuilding(Server, TEXT("Power/Build_YardLamp"), FVector(2000, -6000, 0));
	Advance(1.0);
	EXPECT_EQ(FKRBackgroundThread::Get(Server), nullptr);
	EXPECT_EQ(FindActor<APoolRoot>(Server), nullptr);
	EXPECT_NE(FKRBackgroundThread::Get(Client), nullptr);
	// The address is taken before the world closes, because Client must not be used afterwards.
	// Here it serves only to ask whether a thread is still registered for that world.
	const UWorld* const ClientWorld = Client;
	CloseWorld(Client);
	EXPECT_EQ(FKRBackgroundThread::Get(ClientWorld), nullptr);
}
