/*
 * Plays the onboarding of a new game from the landing pod to the finished HUB, mostly on a
 * dedicated server with one connected client, and compares what both worlds say after each step.
 * The helpers of the fixture drive the client through keys or remote calls and mostly read the
 * outcome on the server. They work through the Server and Client pointers, so a test has to open
 * its worlds before it uses them. The waits given to Advance add up, and their sum decides whether
 * a check falls into the landing or after it.
 */
#include "Blueprint/WidgetBlueprintLibrary.h"
#include "Builders.h"
#include "Camera/PlayerCameraManager.h"
#include "Character/KRCameraModifierLimitFOV.h"
#include "Character/KRCameraModifierLimitLook.h"
#include "Character/KRCharacterMovementComponent.h"
#include "Components/CapsuleComponent.h"
#include "Engine/GameInstance.h"
#include "EngineUtils.h"
#include "GameplayEventsSubsystem.h"
#include "Inventory/KRInventoryComponentEquipment.h"
#include "Inventory/KRItemPickup.h"
#include "KRGameplayEventTags.h"
#include "KRGameplayTags.h"
#include "LocalUserInfo.h"
#include "LogLines.h"
#include "Math/RandomStream.h"
#include "OnlineIntegrationSubsystem.h"
#include "Player/KRPlayerState.h"
#include "Progression/KRRecipeManager.h"
#include "Progression/KRSchematicManager.h"
#include "Progression/KRStartingPod.h"
#include "ProgressionCalls.h"
#include "Save/KRSaveSession.h"
#include "SessionInformation.h"
#include "SetValue.h"
#include "SkipLandingPrompt.h"
#include "StateOf.h"
#include "TutorialFixture.h"
#include "UI/KRHUD.h"
#include "WindowCalls.h"
#include "SeedOf.h"

#include <map>

class FOnboarding : public FTutorialFixture
{
public:
	// Seconds after which the tests take the landing to be over. They rely on it from both sides:
	// at 5.5 seconds the landing must still be running, and at 6.5 it must have ended.
	static constexpr double LandingTime = 6.0;

	// The field is looked up by its name at run time, so the compiler does not notice if it is
	// renamed.
	static bool IsAutosaveOn(UWorld* World) { return ValueOf<bool>(UKRSaveSession::Get(World), TEXT("mAutosaveEnabled")); }

	/** Returns the item that the onboarding asks the player to equip. */
	static UClass* ToolOf(UWorld* World) { return ValueOf<TSubclassOf<UKRItemDescriptor>>(&TutorialOf(World), TEXT("mStunSpearItemClass")); }

	/** Returns the inputs that the onboarding needs and the player may use: Jump, Inventory, Dismantle, Use, Build gun. */
	static FString OpenInputsOf(const FTestWorld& World)
	{
		// The gate holds what is disabled, so a letter stands for a flag that is false. The
		// letters come in the fixed order J, I, D, U, B, and the expected strings have to keep it:
		// "JID" means that use and the build gun are still locked.
		const FDisabledInputGate Gate = PlayerOf(World).GetDisabledInputGate();
		const auto IfOpen = [](bool bDisabled, const TCHAR* Letter) { return FString(bDisabled ? TEXT("") : Letter); };
		return IfOpen(Gate.mJump, TEXT("J")) + IfOpen(Gate.mInventory, TEXT("I")) + IfOpen(Gate.mDismantle, TEXT("D")) + IfOpen(Gate.mUse, TEXT("U"))
			+ IfOpen(Gate.mBuildGun, TEXT("B"));
	}

	// A player counts as free only if all traces of the pod are gone: the state, the attachment,
	// the suspended walking and the changed collision. A body that merely left the pod but still
	// hangs on another actor fails.
	static bool IsFree(const AKRCharacterPlayer& Body)
	{
		return !Body.IsInStartingPod() && !Body.GetAttachParentActor() && Body.GetCharacterMovement()->IsMovingOnGround()
			&& Body.GetCapsuleComponent()->GetCollisionEnabled() == ECollisionEnabled::QueryAndPhysics;
	}

	static int32 NumCompletionEvents(const FTestWorld& World)
	{
		// Only events with the value 0 count. A skipped onboarding is expected to leave none of
		// these.
		const auto IsCompletion = [](const FGameplayEvent& Event) { return Event.Tag == KRGameplayEventTags::OnBoardingCompleted && Event.Value == 0; };
		return World.GetGameInstance()->GetSubsystem<UGameplayEventsSubsystem>()->GetEvents().FilterByPredicate(IsCompletion).Num();
	}

	void StartGame()
	{
		Server = &OpenNewGame();
		Client = &OpenClient(*Server, TEXT("?Name=Ada"));
	}

	// Takes the same player through a restart of the server. Both worlds are replaced, so
	// references to bodies, controllers or the tutorial that were taken before must not be used
	// afterwards.
	void RestartGame()
	{
		CloseWorld(*Client);
		// Gives the server time to notice that the client has gone before it is restarted.
		Advance(0.2);
		Server = &Restart(*Server);
		Client = &OpenClient(*Server, TEXT("?Name=Ada"));
	}

	// Waits a second, so that remote calls and replication can arrive, and then checks the whole
	// state of the onboarding at one step. That second counts towards the landing as well.
	// ShownChildren takes the letters of ShownChildrenIn in their order there, and is empty as
	// long as no HUB stands.
	void ExpectStop(const TCHAR* Step, const TCHAR* OpenInputs, int32 Level = 0, const TCHAR* ShownChildren = TEXT(""))
	{
		SCOPED_TRACE(TCHAR_TO_UTF8(Step));
		Advance(1.0);
		for (const FTestWorld* const World : { Server, Client })
		{
			EXPECT_EQ(StepOf(*World), Step);
			EXPECT_EQ(TutorialOf(*World).GetTradingPostLevel(), Level);
			// Level 6 and completion have to come together, so every call with a lower level also
			// checks that the tutorial is not completed too early.
			EXPECT_EQ(TutorialOf(*World).GetIsTutorialCompleted(), Level == 6);
			EXPECT_EQ(ShownChildrenIn(*World), ShownChildren);
		}
		EXPECT_EQ(TutorialOf(*Client).HasTradingpostBeenBuilt(), TutorialOf(*Server).HasTradingpostBeenBuilt());
		EXPECT_EQ(OpenInputsOf(*Client), OpenInputs);
		// Autosave has to be off during the landing step and on in all the others.
		EXPECT_EQ(IsAutosaveOn(*Server), FString(Step) != TEXT("Step_PlanetFall"));
	}

	/** Stands the client's player some way from a target, looking at it. */
	FTestBuilder Face(const FVector& Target, double Distance)
	{
		// The player stands on the ground, displaced along Y only. For the pod at (-260, 0, 150)
		// and a distance of 500 that is (-260, -500, 0).
		const FTestBuilder Player(*this, *Server, *Client, FVector(Target.X, Target.Y - Distance, 0));
		Player.LookAt(Target);
		Advance(0.3);
		return Player;
	}

	// Keeps the key down for 1.5 seconds, for actions that need a hold rather than a tap, and
	// leaves time for the result to arrive after the release.
	void Hold(const FTestBuilder& Player, const FKey& Key)
	{
		Player.Keys.Press(Key);
		Advance(1.5);
		Player.Keys.Release(Key);
		Advance(0.3);
	}

	/** Lets the client try the use key on a pickup, and returns whether he got anything. */
	bool PickUp(const TCHAR* Name)
	{
		const AKRItemPickup* const Pickup = FindActor<AKRItemPickup>(*Server, Name);
		// The item and the old count are read before the key is pressed, because the pickup may no
		// longer exist afterwards. The count is compared on the server, so a pickup that only the
		// client believes in does not pass.
		const TSubclassOf<UKRItemDescriptor> Item = Pickup->GetPickupItems().Item.ItemClass;
		const int32 NumBefore = BodyIn(*Server).GetInventory()->GetNumItems(Item);
		Hold(Face(Pickup->GetComponentsBoundingBox().GetCenter(), 150), EKeys::E);
		return BodyIn(*Server).GetInventory()->GetNumItems(Item) > NumBefore;
	}

	/** Lets the client try the dismantle keys on the pod, and returns whether it is gone on both machines. */
	bool DismantlePod()
	{
		const FTestBuilder Player = Face(FVector(-260, 0, 150), 500);
		// X has to come first and take effect before the mouse button is held, since the button
		// alone does not dismantle.
		Player.Keys.Tap(EKeys::X);
		Advance(0.5);
		Hold(Player, EKeys::LeftMouseButton);
		return !FindActor<AKRStartingPod>(*Server) && !FindActor<AKRStartingPod>(*Client);
	}

	// Only sends the move. The caller has to let time pass before it looks at the result.
	void EquipTool()
	{
		const AKRCharacterPlayer& Body = BodyIn(*Client);
		// The client names its own inventory and slot, but the index comes from the server's
		// inventory, so both have to hold the tool at the same place.
		PlayerOf(*Client).GetRemoteCallObjectOfClass<UWindowCalls>()->Server_MoveStack(Body.GetInventory(),
			BodyIn(*Server).GetInventory()->FindFirstIndexWithItemType(ToolOf(*Server)), Body.GetEquipmentSlot(EEquipmentSlot::ES_ARMS), 0);
	}

	/** Lets the client choose an upgrade of the HUB, pay for it out of his inventory and launch it. */
	void Buy(const TCHAR* Package)
	{
		UClass* const Upgrade = LoadContentClass(Package);
		UProgressionCalls* const Calls = PlayerOf(*Client).GetRemoteCallObjectOfClass<UProgressionCalls>();
		Calls->Server_ChooseMilestone(Upgrade);
		for (const FItemAmount& Cost : UKRSchematic::GetCost(Upgrade))
		{
			Calls->Server_PayMilestone(Cost);
		}
		Calls->Server_LaunchMilestone();
	}

	// Both are null until a test opens its worlds. In a standalone game they point to the same
	// world.
	FTestWorld* Server = nullptr;
	FTestWorld* Client = nullptr;
};

TEST_F(FOnboarding, AClientPlaysFromThePodToTheFinishedHubWithWhatHeFinds)
{
	EnableStartItems();
	StartGame();
	ExpectStop(TEXT("Step_PlanetFall"), TEXT(""));
	Advance(LandingTime);
	ExpectStop(TEXT("Step_EquipTool"), TEXT("JI"));
	EXPECT_TRUE(IsFree(BodyIn(*Server)));
	EXPECT_TRUE(IsFree(BodyIn(*Client)));

	// Three things are tried too early: taking ore, dismantling the pod and buying an upgrade. The
	// inputs are only "JI" here, and after the restart the step and level 0 must be unchanged.
	EXPECT_FALSE(PickUp(TEXT("MeadowOre1")));
	EXPECT_FALSE(DismantlePod());
	Buy(TEXT("Progression/Tutorial_FirstTools"));

	RestartGame();
	ExpectStop(TEXT("Step_EquipTool"), TEXT("JI"));
	// This works only if the tool came through the restart in the player's inventory.
	EquipTool();
	ExpectStop(TEXT("Step_DismantlePod"), TEXT("JID"));
	ASSERT_TRUE(DismantlePod());
	ExpectStop(TEXT("Step_PickUpOre"), TEXT("JIDU"));

	const TSubclassOf<UKRRecipe> HubRecipe = LoadContentClass(TEXT("Tutorial/Recipe_Hub"));
	EXPECT_FALSE(AKRRecipeManager::Get(Server->Get())->IsRecipeAvailable(HubRecipe));
	// All three heaps are needed before the step moves on, and their contents pay for what
	// follows. A failure therefore ends the test here.
	for (const TCHAR* const Heap : { TEXT("MeadowOre1"), TEXT("MeadowOre2"), TEXT("MeadowClay1") })
	{
		ASSERT_TRUE(PickUp(Heap));
	}
	ExpectStop(TEXT("Step_BuildHub"), TEXT("JIDUB"));
	EXPECT_TRUE(AKRRecipeManager::Get(Client->Get())->IsRecipeAvailable(HubRecipe));

	const FTestBuilder Builder = Face(FVector(2000, 0, 0), 1200);
	Builder.Choose(TEXT("Tutorial/Recipe_Hub"));
	Builder.Click();
	Advance(5.0); // The build effects hide the parts meanwhile.
	// The new HUB shows its terminal and bench at level 0. Each later upgrade raises the level by
	// one, and most add letters: S at level 2, LR at 3, and one G each at 4 and 5.
	ExpectStop(TEXT("Step_HubUpgrade1"), TEXT("JIDUB"), 0, TEXT("TB"));
	Buy(TEXT("Progression/Tutorial_FirstTools"));
	ExpectStop(TEXT("Step_HubUpgrade2"), TEXT("JIDUB"), 1, TEXT("TB"));
	Buy(TEXT("Tutorial/Tutorial_Storeroom"));
	ExpectStop(TEXT("Step_HubUpgrade3"), TEXT("JIDUB"), 2, TEXT("TBS"));

	RestartGame();
	// The level, the step and the parts that show have to come out of the save, and the dismantled
	// pod must not return.
	ExpectStop(TEXT("Step_HubUpgrade3"), TEXT("JIDUB"), 2, TEXT("TBS"));
	EXPECT_FALSE(FindActor<AKRStartingPod>(*Server));
	Buy(TEXT("Tutorial/Tutorial_Washroom"));
	ExpectStop(TEXT("Step_HubUpgrade4"), TEXT("JIDUB"), 3, TEXT("TBSLR"));

	// The first upgrade has brought the recipe that hammers ore into plates at the bench.
	EXPECT_TRUE(AKRRecipeManager::Get(Server->Get())->IsRecipeAvailable(LoadContentClass(TEXT("Inventory/Recipe_HammeredPlate"))));
	// Swaps 9 ore for 6 plates directly on the server, in place of the work at the bench, so that
	// the next upgrade can be paid.
	BodyIn(*Server).GetInventory()->Remove(LoadContentClass(TEXT("Items/Desc_TinOre")), 9);
	BodyIn(*Server).GetInventory()->AddStack(FInventoryStack(6, LoadContentClass(TEXT("Items/Desc_TinPlate"))));
	Buy(TEXT("Tutorial/Tutorial_FirstStove"));
	ExpectStop(TEXT("Step_HubUpgrade5"), TEXT("JIDUB"), 4, TEXT("TBSLRG"));
	Buy(TEXT("Tutorial/Tutorial_SecondStove"));
	ExpectStop(TEXT("Step_HubUpgrade6"), TEXT("JIDUB"), 5, TEXT("TBSLRGG"));
	// Five upgrades are not enough to open tier 1. Only the sixth does, which the same check after
	// the next purchase shows.
	EXPECT_EQ(AKRSchematicManager::Get(Server->Get())->GetTechTierState(1), ETechTierState::ETTS_Locked);
	Buy(TEXT("Tutorial/Tutorial_Charter"));
	ExpectStop(TEXT("Step_Complete"), TEXT("JIDUB"), 6, TEXT("TBSLRGG"));
	EXPECT_EQ(AKRSchematicManager::Get(Server->Get())->GetTechTierState(1), ETechTierState::ETTS_Available);
	EXPECT_EQ(NumCompletionEvents(*Server), 1);
}

TEST_F(FOnboarding, ThePodHoldsItsPlayerAndHisViewUntilItHasLanded)
{
	for (const ENetMode NetMode : { NM_DedicatedServer, NM_Standalone })
	{
		SCOPED_TRACE(NetMode);
		Server = &OpenNewGame(TEXT(""), NetMode);
		// In the standalone round the two pointers are equal, so the loop below checks the same
		// world twice.
		Client = NetMode == NM_Standalone ? Server : &OpenClient(*Server, TEXT("?Name=Ada"));
		Advance(2.0);
		AKRPlayerController& Player = PlayerOf(*Client);
		for (const FTestWorld* const World : { Server, Client })
		{
			EXPECT_TRUE(BodyIn(*World).IsInStartingPod());
			// Both worlds are measured against the server's pod, so a client whose body lags
			// behind or stays on the ground is found.
			EXPECT_NEAR(BodyIn(*World).GetActorLocation().Z, FindActor<AKRStartingPod>(*Server)->GetActorLocation().Z + 95.0, 1.0);
			EXPECT_FALSE(IKRDismantleInterface::Execute_CanDismantle(FindActor<AKRStartingPod>(*World)));
		}
		const auto* const FOV = Cast<UKRCameraModifierLimitFOV>(
			Player.PlayerCameraManager->FindCameraModifierByClass(UKRCameraModifierLimitFOV::StaticClass()));
		ASSERT_TRUE(FOV);
		EXPECT_TRUE(FOV->mIsLimitActive && !FOV->mIsFadingOut);
		EXPECT_TRUE(Player.GetHUD<AKRHUD>()->GetPartialTavriMode());
		EXPECT_FALSE(BodyIn(*Server).GetPlayerState<AKRPlayerState>()->HasReceivedInitialItems());

		Advance(LandingTime);
		EXPECT_TRUE(IsFree(BodyIn(*Client)));
		// The limit on the field of view fades out instead of vanishing, so the modifier found
		// during the landing is still there to be read. The limit on looking around has to be gone
		// completely.
		EXPECT_TRUE(FOV->mIsFadingOut);
		EXPECT_FALSE(Player.PlayerCameraManager->FindCameraModifierByClass(UKRCameraModifierLimitLook::StaticClass()));
		EXPECT_FALSE(Player.IsLookInputIgnored() || Player.GetHUD<AKRHUD>()->GetPartialTavriMode() || TutorialOf(*Client).GetCanSkipTutorial());
		EXPECT_TRUE(BodyIn(*Server).GetPlayerState<AKRPlayerState>()->HasReceivedInitialItems());
		EXPECT_EQ(StepOf(*Server), TEXT("Step_EquipTool"));
	}
}

TEST_F(FOnboarding, ALandingThatIsInterruptedGivesTheStartItemsExactlyOnce)
{
	EnableStartItems();
	// Lets a landing run to its end and adds up what the player carries by item. Several stacks of
	// one item go into one entry, so the comparison does not depend on how the items are spread
	// over the slots.
	const auto Land = [this]
	{
		Advance(LandingTime + 2.0);
		std::map<FString, int32> Carried;
		const UKRInventoryComponent& Inventory = *BodyIn(*Server).GetInventory();
		for (int32 Index = 0; Index < Inventory.GetSizeLinear(); ++Index)
		{
			if (const FInventoryStack Stack = Inventory.GetStackFromIndex(Index); Stack.HasItems())
			{
				Carried[Stack.Item.ItemClass->GetName()] += Stack.NumItems;
			}
		}
		return Carried;
	};
	StartGame();
	const std::map<FString, int32> Expected = Land();
	// Without this, a game that hands out nothing would pass all the rounds below.
	EXPECT_FALSE(Expected.empty());

	FRandomStream Random(SeedOf(1));
	// Even rounds let the player leave and rejoin, and odd rounds restart the server. The moment
	// is drawn from 0.2 to 6 seconds and goes into the trace, so a failure tells when the landing
	// was cut off.
	for (int32 Round = 0; Round < 6; ++Round)
	{
		CloseWorld(*Client);
		CloseWorld(*Server);
		StartGame();
		const float Moment = Random.FRandRange(0.2f, float(LandingTime));
		SCOPED_TRACE(testing::Message() << (Round % 2 ? "The server restarts after " : "The player leaves after ") << Moment);
		Advance(Moment);
		if (Round % 2)
		{
			RestartGame();
		}
		else
		{
			CloseWorld(*Client);
			Advance(0.2);
			Client = &OpenClient(*Server, TEXT("?Name=Ada"));
		}
		// Fewer items would mean that the interruption lost some, and more that they were given
		// twice.
		EXPECT_EQ(Land(), Expected);
	}
}

TEST_F(FOnboarding, TheServersEndAlsoEndsTheLandingForAPlayerWhoJoinedDuringIt)
{
	StartGame();
	// Bo joins about 4 seconds into the landing and is checked at 4.5 and 7.5. If his copy ran for
	// six seconds from his arrival, it would last until 10, so only the server's end can have
	// stopped it by then.
	Advance(LandingTime - 2.0);
	FTestWorld& Bo = OpenClient(*Server, TEXT("?Name=Bo"));
	Advance(0.5);
	const AKRStartingPod* const Pod = FindActor<AKRStartingPod>(Bo);
	ASSERT_TRUE(Pod && Pod->IsIntroSequencePlaying());
	// Taken while the pod still has its owner, because the pod has none after the landing.
	const AKRCharacterPlayer* const Ada = Pod->GetOwnerPlayer();
	EXPECT_TRUE(Ada->IsInStartingPod());
	EXPECT_FALSE(BodyIn(Bo).IsInStartingPod());

	Advance(3.0);
	EXPECT_FALSE(Pod->IsIntroSequencePlaying() || Pod->GetOwner());
	EXPECT_TRUE(IsFree(*Ada));
	EXPECT_NEAR(Ada->GetActorLocation().Z, BodyIn(*Server).GetActorLocation().Z, 5.0);
	EXPECT_EQ(OpenInputsOf(Bo), TEXT("JI"));
}

TEST_F(FOnboarding, AnotherPlayerStandsOnTheGroundAlsoIfAClientHearsOfHisPodAfterHeHasLeftIt)
{
	StartGame();
	Advance(LandingTime + 1.0);
	FTestWorld& Bo = OpenClient(*Server, TEXT("?Name=Bo"));
	Advance(1.0);
	AActor* const Pod = FindActor<AKRStartingPod>(Bo);
	const AKRCharacterPlayer* const AdaOnServer = &BodyIn(*Server);
	AKRCharacterPlayer* Ada = nullptr;
	// Bo's world holds two bodies. His own is locally controlled, so the other one is Ada's.
	for (TActorIterator<AKRCharacterPlayer> It(Bo); It; ++It)
	{
		Ada = It->IsLocallyControlled() ? Ada : *It;
	}
	ASSERT_TRUE(Pod && Ada && IsFree(*Ada));

	// Replays by hand what replication does when the news of the pod comes late: the owner is set
	// and its notification called, first with Ada and then with nobody. The first puts her into
	// the pod although she has left it on the server, and the second has to bring her back to
	// where the server has her.
	Pod->SetOwner(Ada);
	Pod->OnRep_Owner();
	ASSERT_TRUE(Ada->IsInStartingPod());
	Pod->SetOwner(nullptr);
	Pod->OnRep_Owner();
	Advance(1.0);
	EXPECT_TRUE(IsFree(*Ada));
	EXPECT_LT(FVector::Dist(Ada->GetActorLocation(), AdaOnServer->GetActorLocation()), 5.0);
}

TEST_F(FOnboarding, TheSessionIsClosedToNewMembersDuringTheLanding)
{
	// The onboarding is skipped so that no landing starts before the session is in place.
	// SetupDropPod then starts one by hand.
	FTestWorld& World = OpenNewGame(TEXT("?skiponboarding"), NM_Standalone);
	USessionInformation* const Session = NewObject<USessionInformation>();
	World.GetGameInstance()->GetSubsystem<UOnlineIntegrationSubsystem>()->GetOnlineIntegrationState()->AddUser()->SetGameSession(Session);

	TutorialOf(World).SetupDropPod(&BodyIn(World));
	EXPECT_FALSE(Session->GetAllowNewMembers());
	Advance(LandingTime + 0.5);
	EXPECT_TRUE(Session->GetAllowNewMembers());
}

TEST_F(FOnboarding, AClientSkipsTheLandingByHoldingTheKey)
{
	StartGame();
	Advance(1.5);
	const AKRTutorialIntroManager& Tutorial = TutorialOf(*Client);
	const FTestKeys Keys(*this, &PlayerOf(*Client));
	const auto IsPrompted = [this]
	{
		TArray<UUserWidget*> Prompts;
		UWidgetBlueprintLibrary::GetAllWidgetsOfClass(Client->Get(), Prompts, USkipLandingPrompt::StaticClass(), true);
		return !Prompts.IsEmpty();
	};
	EXPECT_TRUE(IsPrompted());
	Keys.Press(EKeys::O);
	Advance(1.0);
	// One second gives half the progress, so the full hold takes two.
	EXPECT_NEAR(Tutorial.GetNormalizedProgressToSkip(), 0.5f, 0.05f);
	Keys.Release(EKeys::O);
	Advance(0.1);
	EXPECT_EQ(Tutorial.GetNormalizedProgressToSkip(), 0.f);

	Keys.Press(EKeys::O);
	// The second hold alone is 1.5 seconds, short of two, but 2.5 together with the first. The
	// step may therefore not change yet. Another 0.8 seconds makes it 2.3, at about 4.9 seconds
	// into the game, before the landing would end by itself.
	Advance(1.5);
	EXPECT_EQ(StepOf(*Server), TEXT("Step_PlanetFall")) << "the first hold was let go";
	Advance(0.8);
	EXPECT_TRUE(TutorialOf(*Server).GetIsIntroSequenceDone());
	EXPECT_FALSE(IsPrompted());
	Keys.Release(EKeys::O);
	ExpectStop(TEXT("Step_EquipTool"), TEXT("JI"));
	for (const FTestWorld* const World : { Server, Client })
	{
		EXPECT_TRUE(IsFree(BodyIn(*World)));
		EXPECT_NEAR(BodyIn(*World).GetActorLocation().X, 300.0, 1.0);
	}
}

TEST_F(FOnboarding, ALandingThatEndsWhileTheKeyIsHeldIsNotSkippedAfterwards)
{
	StartGame();
	// The key goes down at 5 seconds, and the landing ends at about 6, before the hold is
	// complete. The key stays down until 8, longer than a skip takes, and this must neither skip
	// anything nor leave progress behind.
	Advance(LandingTime - 1.0);
	const FTestKeys Keys(*this, &PlayerOf(*Client));
	Keys.Press(EKeys::O);
	Advance(0.5);
	EXPECT_GT(TutorialOf(*Client).GetNormalizedProgressToSkip(), 0.f);
	const FLogLines Log(TEXT("LogNet"));
	Advance(2.5);
	EXPECT_EQ(StepOf(*Server), TEXT("Step_EquipTool"));
	EXPECT_EQ(TutorialOf(*Client).GetNormalizedProgressToSkip(), 0.f);
	EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Warning), 0);
}

TEST_F(FOnboarding, TheOptionAndTheCallSkipEverything)
{
	for (const bool bByOption : { true, false })
	{
		SCOPED_TRACE(bByOption);
		Server = &OpenNewGame(bByOption ? TEXT("?skiponboarding") : TEXT(""));
		Client = &OpenClient(*Server, TEXT("?Name=Ada"));
		EXPECT_EQ(FindActor<AKRStartingPod>(*Server) == nullptr, bByOption);
		if (!bByOption)
		{
			TutorialOf(*Server).SkipOnboarding();
			// The call comes when the pod is already there, so its landing is given time to end.
			// With the option there is no pod at all.
			Advance(LandingTime);
		}
		// Level 6 is reached without a HUB, so no children show.
		ExpectStop(TEXT("Step_Complete"), TEXT("JIDUB"), 6);
		EXPECT_TRUE(AKRSchematicManager::Get(Server->Get())->IsSchematicPurchased(LoadContentClass(TEXT("Tutorial/Tutorial_Charter"))));
		EXPECT_TRUE(AKRRecipeManager::Get(Server->Get())->IsRecipeAvailable(LoadContentClass(TEXT("Tutorial/Recipe_Hub"))));
		EXPECT_EQ(NumCompletionEvents(*Server), 0);
	}
}

TEST_F(FOnboarding, ASwimDuringAnEarlyStepDoesNotKeepTheServerFromAcceptingUseLater)
{
	StartGame();
	Advance(LandingTime + 1.0);
	// Entering and leaving the water changes the movement mode on the server while use is still
	// locked. The pickup afterwards goes through the client's key, so it succeeds only if the
	// server accepts use again.
	BodyIn(*Server).GetCharacterMovement()->SetMovementMode(MOVE_Swimming);
	BodyIn(*Server).GetCharacterMovement()->SetMovementMode(MOVE_Walking);
	TutorialOf(*Server).SetCurrentOnboardingStep(FKRGameplayTags::OnboardingStep.PickupIronOre);
	Advance(0.5);
	EXPECT_TRUE(PickUp(TEXT("MeadowOre1")));
}

TEST_F(FOnboarding, WithoutASequenceOrAPodTheLandingEndsAtOnceAndTheTutorialGoesOn)
{
	EnableStartItems();
	for (const bool bHasPod : { true, false })
	{
		SCOPED_TRACE(bHasPod);
		Server = &OpenNewGame();
		UClass* const PodClass = bHasPod ? LoadClass<AKRStartingPod>(nullptr, TEXT("/Tests/PodWithoutSequence.PodWithoutSequence_C")) : nullptr;
		// Has to happen before the client joins, since the pod comes with the first player.
		SetValue(&TutorialOf(*Server), TEXT("mStartingPodClass"), TSubclassOf<AKRStartingPod>(PodClass));
		Client = &OpenClient(*Server, TEXT("?Name=Ada"));
		// Only the one second of ExpectStop passes here, much less than a landing takes.
		ExpectStop(TEXT("Step_EquipTool"), TEXT("JI"));
		EXPECT_TRUE(IsFree(BodyIn(*Server)));
		EXPECT_EQ(FindActor<AKRStartingPod>(*Server) != nullptr, bHasPod);
		EquipTool();
		Advance(0.5);
		// Without a pod there is nothing to dismantle, so that step is passed over.
		EXPECT_EQ(StepOf(*Server), bHasPod ? TEXT("Step_DismantlePod") : TEXT("Step_PickUpOre"));
	}
}

TEST_F(FOnboarding, TheLandingEndsWithoutItsPlayerAndTheNextOneHearsItsMessage)
{
	for (const bool bBodyIsGone : { false, true })
	{
		SCOPED_TRACE(bBodyIsGone);
		Server = &OpenNewGame();
		// Joins on the server alone, without a client world, so that the player can be taken away
		// in the middle of the landing.
		APlayerController* const Ada = Server->Join(TEXT("?Name=Ada"));
		APawn* const Body = Ada->GetPawn();
		Advance(1.0);
		Server->Leave(Ada);
		if (bBodyIsGone)
		{
			Body->Destroy();
		}
		Advance(LandingTime);
		// The step stays at Landed as long as nobody is there to get its message. It moves on to
		// EquipTool only when Bo joins after the restart.
		EXPECT_EQ(StepOf(*Server), TEXT("Step_Landed"));
		EXPECT_TRUE(IsAutosaveOn(*Server));

		Server = &Restart(*Server);
		Advance(0.5);
		Client = &OpenClient(*Server, TEXT("?Name=Bo"));
		ExpectStop(TEXT("Step_EquipTool"), TEXT("JI"));
		EXPECT_FALSE(BodyIn(*Server).IsInStartingPod());
		CloseWorld(*Client);
		CloseWorld(*Server); // Otherwise it would keep the save that the next round needs.
	}
}

TEST_F(FOnboarding, ASaveOfTheLandingStartsItAgain)
{
	EnableStartItems();
	StartGame();
	Advance(2.0);
	// Opened before the restart, so that it catches the lines of both the save and the load.
	const FLogLines Log(TEXT("LogSave"));
	RestartGame();
	EXPECT_TRUE(Log.Contains(TEXT("NO LOAD ERRORS")));
	EXPECT_FALSE(Log.Contains(TEXT("Load error summary"))) << "The save refers to a body that it lacks.";
	ExpectStop(TEXT("Step_PlanetFall"), TEXT(""));
	// The pod has to belong to the new body, not to the one from before the restart.
	EXPECT_EQ(FindActor<AKRStartingPod>(*Server)->GetOwnerPlayer(), &BodyIn(*Server));
	EXPECT_EQ(BodyIn(*Server).GetInventory()->GetNumItems(ToolOf(*Server)), 1) << "the first body was not saved";
}

TEST_F(FOnboarding, ARestartDuringTheLandingLetsTheSamePlayerLandWithHisItems)
{
	EnableStartItems();
	// Adds up all items in the body of a named player on the server, and gives 0 if the player or
	// his body is missing.
	const auto CountItemsOf = [this](const TCHAR* Name)
	{
		const AKRPlayerState* const State = StateOf(*Server, Name);
		const AKRCharacterPlayer* const Body = State ? Cast<AKRCharacterPlayer>(State->GetOwnedPawn()) : nullptr;
		int32 Num = 0;
		for (int32 Index = 0; Body && Index < Body->GetInventory()->GetSizeLinear(); ++Index)
		{
			Num += Body->GetInventory()->GetStackFromIndex(Index).NumItems;
		}
		return Num;
	};
	StartGame();
	FTestWorld& Bo = OpenClient(*Server, TEXT("?Name=Bo"));
	Advance(1.0);
	const int32 NumOfAda = CountItemsOf(TEXT("Ada")), NumOfBo = CountItemsOf(TEXT("Bo"));
	EXPECT_GT(NumOfAda, NumOfBo) << "The first player has the materials, too.";
	// RestartGame closes only Client, so Bo's world has to be closed separately.
	CloseWorld(Bo);
	RestartGame(); // Bo's body is saved, and Ada's is not.
	EXPECT_TRUE(BodyIn(*Server).IsInStartingPod());
	OpenClient(*Server, TEXT("?Name=Bo"));
	Advance(LandingTime);
	EXPECT_EQ(CountItemsOf(TEXT("Ada")), NumOfAda);
	EXPECT_EQ(CountItemsOf(TEXT("Bo")), NumOfBo);
}

TEST_F(FOnboarding, TheLevelIsSetNotRaisedAndAResetMakesTheUpgradesDueAgain)
{
	FTestWorld& World = OpenNewGame();
	AKRTutorialIntroManager& Tutorial = TutorialOf(World);
	// Gives an upgrade directly, without payment or a HUB terminal, and returns the level that
	// results.
	const auto LevelAfter = [&](const TCHAR* Upgrade)
	{
		AKRSchematicManager::Get(World.Get())->GiveAccessToSchematic(LoadContentClass(Upgrade), nullptr);
		return Tutorial.GetTradingPostLevel();
	};
	BuildHub(World);
	Tutorial.SetCurrentOnboardingStep(FKRGameplayTags::OnboardingStep.HubUpgrade6);
	EXPECT_EQ(LevelAfter(TEXT("Tutorial/Tutorial_FirstStove")), 4);
	// The first upgrade stands for level 1, so the level falls from 4 to 1 instead of rising to 5.
	// The step does not follow it.
	EXPECT_EQ(LevelAfter(TEXT("Progression/Tutorial_FirstTools")), 1);
	EXPECT_EQ(StepOf(World), TEXT("Step_HubUpgrade6"));

	Tutorial.SkipOnboarding();
	Tutorial.ResetHubTutorial();
	EXPECT_FALSE(Tutorial.GetIsTutorialCompleted());
	EXPECT_EQ(StepOf(World), TEXT("Step_HubUpgrade1"));
	EXPECT_EQ(ShownChildrenIn(World), TEXT("TB"));
	// Both upgrades were already owned before the reset, and have to count again from level 1.
	EXPECT_EQ(LevelAfter(TEXT("Progression/Tutorial_FirstTools")), 1);
	EXPECT_EQ(LevelAfter(TEXT("Tutorial/Tutorial_Storeroom")), 2);
}

TEST_F(FOnboarding, LoadingRepairsTheLevelAndConvertsTheOlderTutorial)
{
	FTestWorld* World = &OpenNewGame();
	SetValue(&TutorialOf(*World), TEXT("mPendingTutorial"), EIntroTutorialSteps::ITS_DISMANTLE_POD);
	const FDisabledInputGate Gate = TutorialOf(*World).GetInputGatesFromTutorialLevel();
	// A true flag means disabled: only dismantling and use are open at this point of the older
	// tutorial.
	EXPECT_TRUE(!Gate.mDismantle && !Gate.mUse && Gate.mInventory && Gate.mOpenCodex && Gate.mBuildGun);

	TutorialOf(*World).UpdateTutorial(EIntroTutorialSteps::ITS_HUB_LVL1_5);
	// Going back to an earlier state must not undo the later one, as the hub step after loading
	// shows.
	TutorialOf(*World).UpdateTutorial(EIntroTutorialSteps::ITS_INTRO);
	TutorialOf(*World).SetTradingPostLevel(3);
	SetValue(&TutorialOf(*World), TEXT("mDidStep5Upgrade"), true);
	World = &Restart(*World);
	EXPECT_EQ(StepOf(*World), TEXT("Step_HubUpgrade2"));
	// The level was stored as 3, but with mDidStep5Upgrade set, loading has to bring it to 6.
	EXPECT_EQ(TutorialOf(*World).GetTradingPostLevel(), 6);
	EXPECT_EQ(ValueOf<EIntroTutorialSteps>(&TutorialOf(*World), TEXT("mPendingTutorial")), EIntroTutorialSteps::ITS_DEPRECATED);
}

TEST_F(FOnboarding, AnExcludedStepIsPassedOverAndAClientCompletesNothing)
{
	StartGame();
	AKRTutorialIntroManager& Tutorial = TutorialOf(*Server);
	TutorialOf(*Client).CompleteOnboardingStepByTag(FKRGameplayTags::OnboardingStep.PlanetFall);
	EXPECT_EQ(StepOf(*Client), TEXT("Step_PlanetFall"));

	// The guard restores the flag when the test ends, so the step is not left excluded for later
	// tests.
	const TGuardValue<bool> Excluded(Tutorial.GetOnboardingStepFromTag(FKRGameplayTags::OnboardingStep.Landed)->mExcludeFromOnboarding, true);
	Tutorial.CompleteOnboardingStepByTag(FKRGameplayTags::OnboardingStep.PlanetFall);
	EXPECT_EQ(StepOf(*Server), TEXT("Step_EquipTool"));
}
