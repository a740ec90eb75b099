#include "AIController.h"
#include "AuditedPlay.h"
#include "Buildables/KRBuildableDoor.h"
#include "Character/KRCharacterPlayer.h"
#include "GameFramework/CharacterMovementComponent.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"

namespace
{
	/** Plays the files of Plays/House, in a session in which everything is unlocked and building is free. */
	class House : public FAuditedPlay
	{
	public:
		/** Returns how far the leaf of each door is open and whether it is locked, as a machine shows it. */
		static std::map<std::string, std::string> DescribeDoors(UWorld* World)
		{
			std::map<std::string, std::string> Doors;
			for (TActorIterator<AKRBuildableDoor> It(World); It; ++It)
			{
				const UKRColoredInstanceMeshProxy& Leaf = *It->GetDoorComponent();
				const auto Shown = [&Leaf](int32 Index)
				{ return std::to_string(Leaf.IsInstanced() ? Leaf.GetInstanceCustomData()[Index] : Leaf.GetCustomPrimitiveDataFloat(Index)); };
				Doors[TCHAR_TO_UTF8(*GetThingName(*It))] = Shown(AKRBuildableDoor::OpenAmountDataIndex) + " " + Shown(AKRBuildableDoor::LightDataIndex);
			}
			return Doors;
		}

		void ExpectSameDoors(const std::map<std::string, std::string>& Doors)
		{
			EXPECT_EQ(DescribeDoors(*Server), Doors);
			for (const FPilotedPlayer& Player : Players)
			{
				EXPECT_EQ(DescribeDoors(Player.World), Doors) << TCHAR_TO_UTF8(*Player.Name);
			}
		}

		/** Lets a boar walk to a place, straight ahead or by the way that it finds, and expects that it arrives. */
		void ExpectBoarWalks(const FVector& From, const FVector& To, bool bFindsWay)
		{
			ACharacter* const Boar = (*Server)->SpawnActor<ACharacter>(LoadContentClass(TEXT("Map/Char_MarshBoar")), FTransform(From + FVector(0, 0, 200)));
			AAIController* const Controller = (*Server)->SpawnActor<AAIController>();
			Controller->Possess(Boar);
			Boar->GetCharacterMovement()->SetDefaultMovementMode();
			Advance(1.0);
			Controller->MoveToLocation(To, -1.f, true, bFindsWay);
			EXPECT_TRUE(AdvanceUntil([&] { return FVector::Dist(Boar->GetNavAgentLocation(), To) < 200; }, 30))
				<< TCHAR_TO_UTF8(*Boar->GetActorLocation().ToString());
			Boar->Destroy();
		}
	};
}

TEST_F(House, IsOpenToThoseWhoBuiltItAndToLateJoinersAndAfterARestart)
{
	Server = &Open(FreeBuilding);
	Join(TEXT("Ada"));
	Join(TEXT("Bob"));
	ASSERT_TRUE(Play({ TEXT("wait 1") }));
	Ledger.Open(*Server, true);
	ASSERT_NO_FATAL_FAILURE(PlayAct(TEXT("House")));
	const FFacts Built = CollectFacts(*Server);
	const std::map<std::string, std::string> Doors = DescribeDoors(*Server);
	EXPECT_EQ(Doors.at("Sliding Door"), "100.000000 1.000000") << "It is held open.";
	const FVector Yard(5600, 4400, 50);
	ExpectBoarWalks(FVector(5600, 1000, 0), Yard, true);
	ExpectBoarWalks(FVector(5600, 9000, 0), Yard, false);

	FPilotedPlayer& Cleo = Join(TEXT("Cleo"));
	Cleo.Pilot.Type(TEXT("play Plays/House/4-Walk.txt"));
	ASSERT_TRUE(Play({ TEXT("wait 8") }));
	ExpectSameWorld(Cleo.World);
	ExpectSameDoors(Doors);

	LeaveAll();
	Server = &Restart(*Server);
	Ledger.Open(*Server, true); // Cleo has brought some things.
	Join(TEXT("Ada"));
	ASSERT_NO_FATAL_FAILURE(PlayAct(TEXT("House/4-Walk")));
	ASSERT_NO_FATAL_FAILURE(PlayAct(TEXT("House/5-Truck")));
	EXPECT_EQ(CollectFacts(*Server), Built);
	ExpectSameDoors(Doors);
}
