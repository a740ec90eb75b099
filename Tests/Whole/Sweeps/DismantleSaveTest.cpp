#include "Equipment/KRBuildGunDismantle.h"
#include "HologramFixture.h"
#include "Hub.h"
#include "SaveBothWays.h"
#include "SweepFixture.h"

namespace
{
	/** Parts of the paths of saved values that change although nothing happens. */
	const FException Clocks[] = {
		{ TEXT(".mDaySeconds"), TEXT("The time of day.") },
		{ TEXT(".mPlayDurationWhenLoaded"), TEXT("The age of the session.") },
		{ TEXT(".mShipLandTimeStampSave"), TEXT("The time until the ship lands.") },
	};
}

/** Saves a world while what a player has dismantled dissolves. */
class DismantleSaves : public FSweepFixture
{
public:
	static inline const FVector Ground{ -20000.0, -20000.0, 0.0 };

	/** Builds the HUB with its parts, and one building or vehicle of each other class. Lightweights are left out, because they are gone at once. */
	TArray<AActor*> BuildAll(UWorld* World) const
	{
		TArray<AActor*> Built = { BuildHub(World) };
		const auto GetNextPlace = [&Built] { return Ground + FVector(Built.Num() % 10 * 3000.0, Built.Num() / 10 * 3000.0, 5000.0); };
		for (UClass* const Class : BuildingClasses)
		{
			if (Class != Built[0]->GetClass() && !GetDefault<AKRBuildable>(Class)->ShouldConvertToLightweight())
			{
				AKRBuildable* const Building = Build(World, Class, GetNextPlace());
				Built.Add(Building);
				if (AActor* const Whole = Building->GetParentBuildableActor())
				{
					Built.Add(Whole); // Nobody can dismantle a part alone.
				}
			}
		}
		for (UClass* const Class : VehicleClasses)
		{
			Built.Add(SpawnVehicle(World, Class, GetNextPlace()));
		}
		return Built;
	}

	static ATestBuildGun& GiveGun(const FTestWorld& Client)
	{
		return *ATestBuildGun::GiveTo(CastChecked<AKRCharacterPlayer>(GetServerController(Client)->GetPawn()));
	}

	/** Plays a save for some seconds. Returns the saved values of all actors, and what the build gun answers to each recipe. */
	FSavedValues Play(const FString& Save)
	{
		const FLogLines Log;
		FTestWorld& Server = Open(TEXT("?loadgame=") + Save);
		FTestWorld& Client = JoinAt(Server, Ground, TEXT("?Name=Ada"));
		Advance(3.0);
		FSavedValues Values = GetValuesOfActors(Server).FilterByPredicate([](const auto& Value) { return !IsExcepted(Value.Key, Clocks); });
		ATestBuildGun& Gun = GiveGun(Client);
		for (UClass* const Class : BuildingClasses)
		{
			if (const UClass* const Recipe = GetRecipeOf(Class))
			{
				const AKRHologram* const Hologram = Gun.Hold(*Recipe->GetOutermost()->GetName());
				Gun.AimAt(Ground);
				Values.Add(TEXT("The answer to ") + Recipe->GetName(), ReasonsOf(Hologram));
			}
		}
		CloseWorld(Client);
		CloseWorld(Server);
		EXPECT_EQ(DescribeWarnings(Log), FString());
		return Values;
	}
};

TEST_F(DismantleSaves, HoldTheSameWorldWhetherOrNotWhatWasDismantledStillDissolves)
{
	constexpr float OneFrame = 0.001f;
	const TPair<const TCHAR*, float> Pauses[] = { { TEXT("AtOnce"), OneFrame }, { TEXT("Soon"), 0.1f }, { TEXT("Late"), 0.3f }, { TEXT("Gone"), 2.f } };
	FTestWorld& Server = Open();
	FTestWorld& Client = JoinAt(Server, Ground, TEXT("?Name=Ada"));
	const TArray<AActor*> Built = BuildAll(Server);
	Advance(5.0);
	CastChecked<UKRBuildGunStateDismantle>(GiveGun(Client).GetBuildGunStateFor(EBuildGunState::BGS_DISMANTLE))->Server_DismantleActors(Built, {});
	for (const AActor* const Each : Built)
	{
		EXPECT_FALSE(IKRSaveInterface::Execute_ShouldSave(Each)) << TCHAR_TO_UTF8(*Each->GetName()) << " is not dismantled.";
	}
	for (const auto& [Name, Pause] : Pauses)
	{
		Advance(Pause);
		SaveBothWays(Server, Name);
	}
	CloseWorld(Client);
	CloseWorld(Server);

	const FSavedValues Expected = Play(TEXT("Gone"));
	for (const TCHAR* const Name : { TEXT("AtOnce"), TEXT("Soon"), TEXT("Late") })
	{
		SCOPED_TRACE(TCHAR_TO_UTF8(Name));
		EXPECT_EQ(DescribeDifferences(Expected, Play(Name)), FString());
	}
}
