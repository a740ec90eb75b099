/*
 * Plays random evenings of a multiplayer game and reports what went wrong. Begin opens a server,
 * builds a village and lets the players in; PlayRound then steps time, gives idle pilots new
 * deeds, lets incidents happen and runs the checks once ComeToRest has quieted all. A deed passes
 * from PickDeed through BeginTurn, which types its lines, to EndTurn, which judges it and counts
 * the result in Effects. Random, Played and Ledger are shared throughout: the order of draws
 * decides the evening, and gifts must be booked where they are made. Begin must come before the
 * first PlayRound.
 */
#include "Evening.h"

#include "Async/TaskGraphInterfaces.h"
#include "Belts.h"
#include "Buildables/KRBuildableLadder.h"
#include "Buildables/KRBuildablePipeHyper.h"
#include "Buildables/KRPipeHyperStart.h"
#include "Character/KRCharacterPlayer.h"
#include "Creature/KRCreature.h"
#include "Engine/LocalPlayer.h"
#include "EngineUtils.h"
#include "EnhancedInputSubsystems.h"
#include "Equipment/KRBuildGun.h"
#include "HandsFixture.h"
#include "Misc/CoreDelegates.h"
#include "Net/NetSocket.h"
#include "Online/KRGameSessionOnline.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "PowerGrid.h"
#include "Progression/KRGamePhase.h"
#include "Progression/KRGamePhaseManager.h"
#include "Progression/KRHardDriveSettings.h"
#include "Progression/KRResearchManager.h"
#include "Progression/KRResourceSinkSubsystem.h"
#include "Progression/KRSchematicManager.h"
#include "SampleConstruction.h"
#include "UI/KRGameUI.h"
#include "UObject/UnrealType.h"
#include "ValueOf.h"

#include <algorithm>

FEvening::FEvening(int32 InSeed, int32 InNumPlayers, int32 InNumTownBuildings, bool bInAuditsAlways, const FString& InFavourites)
	: Seed(InSeed)
	, NumPlayers(InNumPlayers)
	, NumTownBuildings(InNumTownBuildings)
	, bAuditsAlways(bInAuditsAlways)
	, Favourites(InFavourites)
	, Random(InSeed)
	, Lines(InSeed)
{
	SetSeed(Seed);
	LoadHandle = FCoreUObjectDelegates::PostLoadMapWithWorld.AddLambda(
		[this](UWorld* Loaded)
		{
			// Only a server's world that already holds a ledger page is taken up. A null world, a
			// client's world and a world without a page are passed over.
			if (Loaded && Loaded->GetNetMode() != NM_Client && TActorIterator<ALedgerPage>(Loaded))
			{
				Ledger.Continue(Loaded);
			}
		});
	// Otherwise it would depend on the machine in which frame the work of the background ends, and a seed would not play the same evening again.
	FrameHandle = FCoreDelegates::OnEndFrame.AddLambda([] { FTaskGraphInterface::Get().WaitUntilWorkersAreIdle(); });
}

FEvening::~FEvening()
{
	// The handler captures this, so it must be gone before the object is. The one for the end of
	// the frame would go on waiting for the workers in whatever runs afterwards.
	FCoreUObjectDelegates::PostLoadMapWithWorld.Remove(LoadHandle);
	FCoreDelegates::OnEndFrame.Remove(FrameHandle);
	NetSockets::SetLocalConditions({});
}

void FEvening::SetLines(bool bBad)
{
	// Only bad lines draw a seed, so SetLines(true) moves Random on by one number and
	// SetLines(false) leaves it alone. An added or removed call with true therefore changes all
	// later choices of the evening.
	Lines.SetAll(bBad ? FNetLineConditions{ .Delay = 0.05, .Jitter = 0.04, .Loss = 0.03, .Duplicates = 0.01, .Seed = Random.RandRange(1, 1000000) }
					  : FNetLineConditions{});
}

bool FEvening::TickLine(const FPilotedPlayer& Player, double Seconds)
{
	// The line's time must pass even while the player's machine stands still, so it is ticked
	// before the result is asked for. What the line reports goes among the deeds.
	if (const std::string News = Lines.Tick(Player.World, Seconds); !News.empty())
	{
		Note(TCHAR_TO_UTF8(*Player.Name) + std::string(": ") + News);
	}
	return !Lines.IsStandingStill(Player.World);
}

// The time is the played time, padded to seven characters with one decimal: at 12.34 seconds a
// line starts with "   12.3 ".
void FEvening::Note(const std::string& Text) { LastDeeds.Add(FString::Printf(TEXT("%7.1f "), Played) + UTF8_TO_TCHAR(Text.c_str())); }

void FEvening::Begin()
{
	// This changes the class defaults, so it must happen before the server opens and makes its
	// session from them. With 4 players the limit is 5.
	ChangeDefaults<AKRGameSessionOnline>()->MaxPlayers = NumPlayers + 1; // One more joins when the worlds are compared.
	Server = &Open(TEXT("?SampleFactory?startloc=Meadow"));
	Tick();
	UnlockProgress();
	BuildVillage();
	if (NumTownBuildings > 0)
	{
		BuildTown();
	}
	// These four join whatever NumPlayers says. They are supplied before the first of them builds
	// the HUB, because his first line waits for ore that Supply hands out.
	JoinAll({ TEXT("Ada"), TEXT("Bob"), TEXT("Cid"), TEXT("Dora") });
	SupplyAll();
	// The HUB consists of several buildings, which only its hologram builds.
	for (const TCHAR* const Line : { TEXT("wait until carrying 5 Tin Ore"), TEXT("choose HUB"), TEXT("place -1800 -400 0"), TEXT("press B") })
	{
		Players.front().Pilot.Type(Line);
	}
	EXPECT_TRUE(Play({ TEXT("wait until standing 1 HUB") }));
	TArray<FString> Guests;
	// Numbering goes on from those who are already in: with NumPlayers 6 and four players present,
	// Guest5 and Guest6 join. With NumPlayers 4 the list stays empty.
	for (int32 Number = int32(Players.size()) + 1; Number <= NumPlayers; ++Number)
	{
		Guests.Add(FString::Printf(TEXT("Guest%d"), Number));
	}
	JoinAll(Guests);
	// Runs for the first four as well, and replaces what the HUB has cost the builder. Supply only
	// fills up what is missing, so the others do not get everything twice.
	SupplyAll();
	PrepareRewards();
	Advance(1.0);
	Ledger.Open(*Server);
	// Drops what was logged during the setup, so that the rounds start with an empty log.
	Log.Clear();
}

void FEvening::UnlockProgress()
{
	// The players pay for these themselves.
	static const TCHAR* const LeftOut[] = { TEXT("Signs/Milestone_Signwriting"), TEXT("MachineAnimation/Milestone_Hammers"),
		TEXT("Extraction/Milestone_GasFields"), TEXT("Player/Milestone_Finery") };
	constexpr int32 TierOfPhase = 2;
	AKRGamePhaseManager::Get(Server->Get())->SetGamePhaseForTier(TierOfPhase);
	AKRSchematicManager& Schematics = *AKRSchematicManager::Get(Server->Get());
	TArray<TSubclassOf<UKRSchematic>> All;
	Schematics.GetAllSchematicsOfType(ESchematicType::EST_Milestone, All);
	Schematics.GetAllSchematicsOfType(ESchematicType::EST_Tutorial, All);
	Schematics.GetAllSchematicsOfType(ESchematicType::EST_Customization, All);
	for (const TSubclassOf<UKRSchematic>& Schematic : All)
	{
		// The milestones are compared as loaded classes, not by name. A path added to LeftOut must
		// therefore be one that LoadContentClass can load.
		const bool bIsLeftOut = std::ranges::any_of(LeftOut, [&](const TCHAR* Milestone) { return Schematic == LoadContentClass(Milestone); });
		if (!bIsLeftOut && !Schematics.IsSchematicPurchased(Schematic))
		{
			Schematics.GiveAccessToSchematic(Schematic, nullptr, false, true);
		}
	}
	AKRResearchManager::Get(Server->Get())->UnlockAllResearchTrees();
	constexpr int32 NumCoupons = 50;
	AKRResourceSinkSubsystem::Get(Server->Get())->AddResourceSinkCoupons(NumCoupons, false, ECouponSource::CS_None);
}

void FEvening::PrepareRewards()
{
	AKRGamePhaseManager& Phases = *AKRGamePhaseManager::Get(Server->Get());
	for (const FItemAmount& Cost : Phases.GetTargetGamePhase()->mCosts)
	{
		// Each cost is paid in full, straight to the phase manager, so nothing leaves a player's
		// bag.
		Phases.PayOffOnTargetGamePhase(Cost);
	}
	AKRResearchManager& Research = *AKRResearchManager::Get(Server->Get());
	const TSubclassOf<UKRSchematic> Reading = UKRHardDriveSettings::GetHardDriveResearchSchematic();
	// Starts the research and at once calls what its timer would call at the end, so the result is
	// there without any time passing. No player and no inventory are given, so nobody pays for it.
	const auto Read = [&]
	{
		Research.StartResearch(nullptr, Reading, nullptr);
		Research.OnResearchTimerComplete(Reading);
	};
	Read();
	// The first result must be claimed here, or the second Read below could not start. The claim
	// needs a controller, which is why this runs after the players have joined.
	Research.ClaimResearchResults(FindBody(Players.front().Name)->GetController<AKRPlayerController>(), Reading);
	// A second reel waits at the desk in some evenings only, because no other research can start before somebody claims it.
	if (Random.RandHelper(2) == 0)
	{
		Read();
	}
}

// The tube hangs 200 above the ground points and runs straight from one to the other. Its spline
// is relative to the tube itself, so it gets the difference TubeEnd - TubeStart, which is 3000
// along X, and not the places in the world.
void FEvening::BuildTube()
{
	const auto BuildMouth = [this](const FVector& Place, double Yaw)
	{
		return CastChecked<AKRPipeHyperStart>(&SampleConstruction::Build(
			**Server, LoadContentClass(TEXT("Pipes/Recipe_TubeMouth")), FTransform(FRotator(0.0, Yaw, 0.0), Place), [](AKRBuildable&) {}));
	};
	const AKRBuildablePipeHyper* const Tube = CastChecked<AKRBuildablePipeHyper>(
		&SampleConstruction::Build(**Server, LoadContentClass(TEXT("Pipes/Recipe_Tube")), FTransform(TubeStart + FVector(0, 0, 200)),
			[](AKRBuildable& Built) { *CastChecked<AKRBuildablePipeHyper>(&Built)->GetMutableSplinePointData() = MakeStraightSpline(TubeEnd - TubeStart); }));
	// The tube's connection 0 is at the start of its spline and connection 1 at the end. The
	// mouths must be joined in that order, and the second is turned by 180 degrees.
	BuildMouth(TubeStart, 0.0)->mConnection0->SetConnection(Tube->GetConnection0());
	BuildMouth(TubeEnd, 180.0)->mConnection0->SetConnection(Tube->GetConnection1());
}

void FEvening::BuildVillage()
{
	static const TCHAR* const Recipes[] = { TEXT("Machines/Recipe_StudyDesk"), TEXT("Progression/Recipe_Grinder"), TEXT("Progression/Recipe_Kiosk"),
		TEXT("Progression/Recipe_SkyHoist"), TEXT("Travel/Recipe_MistGate"), TEXT("Travel/Recipe_FarGate"), TEXT("Signs/Recipe_NoticeBoard"),
		TEXT("Power/Recipe_KnifeSwitch"), TEXT("Power/Recipe_LampDesk"), TEXT("Power/Recipe_YardLamp"), TEXT("Machines/Recipe_Smelter"),
		TEXT("Machines/Recipe_Granary"), TEXT("Machines/Recipe_TinkerBench"), TEXT("Buildables/Recipe_Outhouse"), TEXT("Travel/Recipe_Springboard"),
		TEXT("WheeledVehicles/Recipe_Wainhouse"), TEXT("Inventory/Recipe_HandBench"), TEXT("Drones/Recipe_Dovecote"), TEXT("Drones/Recipe_Dovecote"),
		TEXT("Inventory/Recipe_Uplink") };
	// The list and the grid must have the same length, because other code can ask GetVillagePlace
	// for places by NumVillagePlaces. Whoever adds a recipe must raise that constant too.
	static_assert(std::size(Recipes) == NumVillagePlaces);
	const auto BuildAt = [this](const TCHAR* Recipe, const FVector& Place) -> AKRBuildable&
	{ return SampleConstruction::Build(**Server, LoadContentClass(Recipe), FTransform(Place), [](AKRBuildable&) {}); };
	for (int32 Index = 0; Index < int32(std::size(Recipes)); ++Index)
	{
		// The index counts along a row of four. Index 6, the notice board, has column 2 and row 1,
		// so it stands at 4000 + 2 * 1600 = 7200 and 2500 + 1600 = 4100.
		const FVector Place = GetVillagePlace(Index);
		const AKRBuildable& Building = BuildAt(Recipes[Index], Place);
		// Whatever has a power connection gets a wind wheel of its own, 800 further along Y, which
		// is halfway to the next row. The building must exist first, since only its components
		// tell whether it needs one.
		if (Building.FindComponentByClass<UKRPowerConnectionComponent>())
		{
			const AKRBuildable& Wheel = BuildAt(TEXT("Generators/Recipe_WindWheel"), Place + FVector(0, 0.5 * VillageSpacing, 0));
			SampleConstruction::BuildWire(LoadContentClass(TEXT("Power/Recipe_TinWire")), *GetSocket(&Wheel), *GetSocket(&Building));
		}
	}
	BuildAt(TEXT("Blueprints/Recipe_DraftingYard"), DraftingYard);
	SampleConstruction::Build(**Server, LoadContentClass(TEXT("Buildables/Recipe_Ladder")), FTransform(Ladder),
		[](AKRBuildable& Built) { CastChecked<AKRBuildableLadder>(&Built)->SetNumSegments(10); });
	BuildTube();
	// Both masts are built inside the arguments, and the wire then spans the 6000 between them.
	SampleConstruction::BuildWire(LoadContentClass(TEXT("Power/Recipe_TinWire")), *GetSocket(&BuildAt(TEXT("Power/Recipe_Mast"), LineStart)),
		*GetSocket(&BuildAt(TEXT("Power/Recipe_Mast"), LineEnd)));
}

// Fills up to fixed amounts instead of adding them, so it can be called again at any time. Each
// item given or taken is booked with the ledger, or the count of lost items would be wrong
// afterwards.
void FEvening::Supply(const FPilotedPlayer& Player)
{
	static const std::pair<const TCHAR*, int32> Supplies[] = { { TEXT("Items/Desc_TinPlate"), 400 }, { TEXT("Items/Desc_Clay"), 400 },
		{ TEXT("Items/Desc_TinOre"), 30 }, { TEXT("Generators/Desc_Lignite"), 50 }, { TEXT("Generators/Desc_Peat"), 50 },
		{ TEXT("Weapons/Desc_GravelCharge"), 50 }, { TEXT("Progression/Desc_Coupon"), 5 }, { TEXT("Research/Desc_MemoryReel"), 1 },
		{ TEXT("Equipment/Desc_Bogberries"), 1 }, { TEXT("Equipment/Desc_Mallet"), 1 }, { TEXT("Equipment/Desc_SteamSaw"), 1 },
		{ TEXT("Equipment/Desc_MarshStilts"), 1 }, { TEXT("Travel/Desc_ThistleSail"), 1 }, { TEXT("Travel/Desc_KettlePack"), 1 },
		{ TEXT("Travel/Desc_WireTrolley"), 1 }, { TEXT("Weapons/Desc_Pepperpot"), 1 }, { TEXT("Machines/Desc_QuickSpring"), 2 },
		{ TEXT("Machines/Desc_EchoStone"), 1 }, { TEXT("Items/Desc_TorchReed"), 2 } };
	constexpr int32 FewSlots = 5;
	const AKRCharacterPlayer& Body = *FindBody(Player.Name);
	UKRInventoryComponent& Bag = *Body.GetInventory();
	TArray<FInventoryStack> Stacks;
	Bag.GetInventoryStacks(Stacks);
	// A bag with 40 slots and 36 stacks has 4 free and is emptied; with 35 stacks it has 5 and is
	// left alone.
	if (Bag.GetSizeLinear() - Stacks.Num() < FewSlots)
	{
		for (const FInventoryStack& Stack : Stacks)
		{
			// What is taken away is booked as a negative gift, and must be booked from the copied
			// stacks before the bag is emptied.
			Ledger.BookGift(Stack.Item.ItemClass, -Stack.NumItems);
		}
		Bag.Empty();
	}
	for (const auto& [Package, Num] : Supplies)
	{
		UClass* const Item = LoadContentClass(Package);
		int32 NumMissing = Num;
		// Looks through all inventories on the body, not only the bag, so that gear he wears or
		// holds is not given a second time. Whoever carries 150 of 400 tin plates gets 250.
		for (const UKRInventoryComponent* const Inventory : TInlineComponentArray<UKRInventoryComponent*>(&Body))
		{
			NumMissing -= Inventory->GetNumItems(Item);
		}
		if (NumMissing > 0)
		{
			// Books what AddStack returns and not NumMissing, because the bag may not have room
			// for the whole stack.
			Ledger.BookGift(Item, Bag.AddStack(FInventoryStack(NumMissing, Item), true));
		}
	}
}

void FEvening::OnFrame()
{
	// Warnings are gathered each frame, before anything else here can add a note, so that they
	// land close behind the deed that led to them.
	GatherWarnings();
	CompareActorIndexes();
	if (bAuditsAlways && Played > NextAudit)
	{
		// Counts from the frame of this audit, not from the planned time: after one at 12.03 the
		// next comes in the first frame later than 13.03.
		NextAudit = Played + 1.0;
		const FString Found = FindLostItems();
		// Only a changed result is noted. The deeds between two such notes are those during which
		// items were lost or came back.
		if (Found != LastAudit)
		{
			Note(TCHAR_TO_UTF8(*(TEXT("items: ") + Found)));
			LastAudit = Found;
		}
	}
}

TArray<FString> FEvening::GetDisabledInputs(const AKRPlayerController& Controller)
{
	const FDisabledInputGate Gate = Controller.GetDisabledInputGate();
	TArray<FString> Names;
	// Walks over the struct's boolean properties by reflection, so an input that is added to the
	// struct appears here by itself.
	for (const FBoolProperty* const Input : TFieldRange<FBoolProperty>(FDisabledInputGate::StaticStruct()))
	{
		if (Input->GetPropertyValue_InContainer(&Gate))
		{
			Names.Add(Input->GetName());
		}
	}
	return Names;
}

FString FEvening::DescribeState(const FPilotedPlayer& Player)
{
	// All of this is read on the player's own machine, because what hinders his keys and windows
	// is known there. The server may see him in another state.
	const auto& Controller = *CastChecked<AKRPlayerController>(Player.World.GetPlayer());
	const AKRCharacterPlayer* const Body = Cast<AKRCharacterPlayer>(Controller.GetControlledCharacter());
	if (!Body)
	{
		return TEXT(" (no body)");
	}
	TArray<FString> States;
	const auto Add = [&States](bool bHolds, const TCHAR* State)
	{
		if (bHolds)
		{
			States.Add(State);
		}
	};
	Add(!Body->IsAliveAndWell(), TEXT("dead"));
	Add(Body->IsRagdolled(), TEXT("limp"));
	Add(Body->GetDrivenVehicle() != nullptr, TEXT("driving"));
	Add(Body->IsBuildGunEquipped(), TEXT("with the gun"));
	Add(Body->GetKRMovementComponent()->IsInHyperPipe(), TEXT("in a tube"));
	Add(Body->IsInPortal(), TEXT("in a gate"));
	for (const FString& Input : GetDisabledInputs(Controller))
	{
		States.Add(TEXT("without ") + Input);
	}
	Add(Controller.GetIsPhotoMode(), TEXT("taking photos"));
	Add(Controller.IsLookInputIgnored(), TEXT("not looking"));
	Add(Controller.IsMoveInputIgnored(), TEXT("not moving"));
	Add(Controller.GetGameUI() && Controller.GetGameUI()->HasActiveInteractWidget(), TEXT("with a window"));
	Add(Controller.GetGameUI() && Controller.GetGameUI()->GetPopup(), TEXT("with a popup"));
	Add(Controller.GetGameUI() && Controller.GetGameUI()->IsPauseMenuOpen(), TEXT("in the pause menu"));
	Add(Controller.IsRespawning(), TEXT("respawning"));
	const auto& Keys = *Controller.GetLocalPlayer()->GetSubsystem<UEnhancedInputLocalPlayerSubsystem>();
	// Compares the movement contexts that the character should have with those the input system
	// really holds. One that is missing explains why he does not walk although no input is turned
	// off.
	for (const FPlayerMappingContext& Entry : ValueOf<TArray<FPlayerMappingContext>>(Controller.GetControlledCharacter(), TEXT("mMappingContexts")))
	{
		Add(EnumHasAnyFlags(Entry.ContextCategory, EPlayerMappingContextCategory::Movement) && !Keys.HasMappingContext(Entry.MappingContext),
			TEXT("without the keys to move"));
	}
	return TEXT(" (") + FString::Join(States, TEXT(", ")) + TEXT(")");
}

// Looks at the state once, now, and plans for it; what only shows up after the first lines have
// run is not covered. With the pause menu open and the gun out for building, the lines are "press
// Escape", "close", "press B", "wait 0.5".
TArray<FString> FEvening::PutAway(const FPilotedPlayer& Player) const
{
	const auto& Controller = *CastChecked<AKRPlayerController>(Player.World.GetPlayer());
	const AKRCharacterPlayer* const Body = Cast<AKRCharacterPlayer>(Controller.GetControlledCharacter());
	TArray<FString> Lines;
	if (Controller.GetIsPhotoMode())
	{
		Lines.Append({ TEXT("press P"), TEXT("wait 0.5") });
	}
	if (Controller.GetGameUI() && Controller.GetGameUI()->IsPauseMenuOpen())
	{
		Lines.Add(TEXT("press Escape"));
	}
	// Added in any case, so the result is never empty.
	Lines.Add(TEXT("close"));
	if (Controller.GetGameUI() && Controller.GetGameUI()->GetPopup())
	{
		Lines.Append({ TEXT("press Escape"), TEXT("wait 0.5") }); // Such as the one that tells who else uses a machine.
	}
	if (Body && Body->GetDrivenVehicle())
	{
		Lines.Append({ TEXT("press E"), TEXT("wait 0.5") });
	}
	if (Body && Body->IsBuildGunEquipped())
	{
		const AKRBuildGun& Gun = *Body->GetBuildGun();
		// The key depends on the mode the gun is in. B serves for the states that are not named
		// here.
		const TCHAR* const Key = Gun.IsInState(EBuildGunState::BGS_DISMANTLE) ? TEXT("X")
			: Gun.IsInState(EBuildGunState::BGS_PAINT)                        ? TEXT("K")
			: Gun.IsInState(EBuildGunState::BGS_MENU)                         ? TEXT("RightMouseButton")
																			  : TEXT("B");
		Lines.Append({ FString(TEXT("press ")) + Key, TEXT("wait 0.5") });
	}
	return Lines;
}

void FEvening::EndTurn(FPilotedPlayer& Player, FTurn& Turn)
{
	// Without a deed there is nothing to judge. PlayRound calls this whenever the pilot is idle,
	// also in frames after a plan came back empty.
	if (Turn.Deed)
	{
		// Compares with the count from before the lines were typed, so a failure while putting
		// things away counts against the deed as well.
		const bool bFailed = Player.Pilot.GetNumFailures() != Turn.NumFailuresBefore;
		// A deed without IsUnderWay or HasEffect passes that part of the test. HasEffect is asked
		// only now, when the lines have ended.
		const bool bWasSeen = (!Turn.Deed->IsUnderWay || Turn.bWasSeen) && (!Turn.HasEffect || Turn.HasEffect());
		// The order matters: a failure of the pilot says more than that he was stopped, and being
		// stopped explains a missing effect.
		const FString Obstacle = bFailed ? Player.Pilot.GetFailure() + DescribeState(Player)
			: Turn.bWasStopped           ? TEXT("He has been stopped.")
			: !bWasSeen                  ? TEXT("It has no effect.")
										 : TEXT("");
		FEffect& Effect = Effects[Turn.Name];
		Effect.NumEffects += Obstacle.IsEmpty();
		// A success keeps the older obstacle, so the summary can still tell what went wrong in an
		// earlier try.
		Effect.Obstacle = Obstacle.IsEmpty() ? Effect.Obstacle : Obstacle;
		Note(TCHAR_TO_UTF8(*(Player.Name + (Obstacle.IsEmpty() ? TEXT(" has done it") : TEXT(" has not done it: ") + Obstacle))));
		// Marks the turn as judged, or the next idle frame would count it again.
		Turn.Deed = nullptr;
	}
}

const FDeed& FEvening::PickDeed()
{
	const auto PickAny = [this]() -> const FDeed& { return Deeds[Random.RandHelper(int32(Deeds.size()))]; };
	const FDeed* Deed = &PickAny();
	const auto IsFavourite = [this](const FDeed& Each) { return Favourites.Contains(UTF8_TO_TCHAR(Each.Name)); };
	// The first test also keeps the loop below from running forever when no deed is a favourite.
	// With 3 favourites among 30 deeds, half the picks are forced and a tenth of the rest hit one
	// by chance, about 55 percent in all. Favourites is searched as text, so a name that is part
	// of a listed one counts too.
	if (std::ranges::any_of(Deeds, IsFavourite) && Random.RandHelper(2))
	{
		while (!IsFavourite(*Deed))
		{
			Deed = &PickAny();
		}
	}
	return *Deed;
}

void FEvening::BeginTurn(FPilotedPlayer& Player, FTurn& Turn)
{
	const AKRCharacterPlayer* const Body = Cast<AKRCharacterPlayer>(CastChecked<AKRPlayerController>(Player.World.GetPlayer())->GetControlledCharacter());
	// He may have no body for a while, such as when the world changes. Nothing is begun then, and
	// the idle pilot brings him here again in the next frame.
	if (!Body || !Body->GetInventory())
	{
		return;
	}
	// Whoever has died has lost everything.
	if (const AKRCharacterPlayer* const Real = FindBody(Player.Name); Real && Real->IsAliveAndWell() && Real->GetInventory()->IsEmpty())
	{
		Supply(Player);
	}
	const FDeed& Deed = PickDeed();
	// The plan sets these two members as a side result, so they must be cleared first, or a deed
	// that sets neither would be counted and judged by what the one before left behind.
	Form.Empty();
	HasEffect = nullptr;
	const TArray<FString> Lines = (this->*Deed.Plan)(Player);
	// A deed that is impossible now is not counted as a try. He picks again in the next frame.
	if (Lines.IsEmpty())
	{
		return;
	}
	// Assigning the whole struct also resets bWasSeen and bWasStopped from the last turn.
	Turn = { .Deed = &Deed,
		.Name = Deed.Name + std::string(Form.IsEmpty() ? "" : ": ") + TCHAR_TO_UTF8(*Form),
		.NumFailuresBefore = Player.Pilot.GetNumFailures(),
		.Since = Played,
		.HasEffect = HasEffect };
	++Effects[Turn.Name].NumTries;
	Note(TCHAR_TO_UTF8(*(Player.Name + TEXT(": ") + FString::Join(Lines, TEXT(" | ")))));
	// Usually he ends first what he was busy with, and always where he would dismantle the playground with a gun that is still out.
	if (Random.FRand() < 0.8f || Deed.IsUnderWay)
	{
		for (const FString& Line : PutAway(Player))
		{
			Player.Pilot.Type(Line);
		}
	}
	for (const FString& Line : Lines)
	{
		Player.Pilot.Type(Line);
	}
}

FString FEvening::PlayRound(double Seconds)
{
	constexpr double LongestTurn = 60.0;
	const FString MissingPlayers = TEXT("The evening ends, because not all players are in the game.\n"); // The checks need them.
	SupplyAll();
	SetLines(true);
	double NextIncident = Played + Random.FRandRange(0.f, float(Seconds));
	for (const double End = Played + Seconds; Played < End;)
	{
		// Frames last between 1/40 and 1/20 of a second, drawn anew each time, so the game does
		// not run at one steady rate.
		const float Step = 1.f / float(Random.RandRange(20, 40));
		Tick(Step);
		OnFrame();
		Played += Step;
		for (FPilotedPlayer& Player : Players)
		{
			// His pilot and his turn rest meanwhile, but the turn's time runs on, since it is
			// measured by Played.
			if (!TickLine(Player, Step))
			{
				continue;
			}
			FTurn& Turn = Turns[TCHAR_TO_UTF8(*Player.Name)];
			Player.Pilot.Tick(Step);
			if (Turn.Deed && Played - Turn.Since > LongestTurn)
			{
				Player.Pilot.Type(FPilot::StopLine);
				Turn.bWasStopped = true;
			}
			if (const AKRCharacterPlayer* const Body = FindBody(Player.Name); Body && Turn.Deed && Turn.Deed->IsUnderWay)
			{
				// Seen once is enough and is kept, because he may have got out or down again
				// before his lines end.
				Turn.bWasSeen = Turn.bWasSeen || Turn.Deed->IsUnderWay(*Body);
			}
			if (Player.Pilot.IsIdle())
			{
				// The old turn must be judged first, since BeginTurn overwrites it.
				EndTurn(Player, Turn);
				BeginTurn(Player, Turn);
			}
		}
		if (Played > NextIncident)
		{
			// Added to the planned time, so the gaps between plans are 10 to 60 seconds however
			// long the frame was.
			NextIncident += Random.FRandRange(10.f, 60.f);
			const FIncident& Incident = Incidents[Random.RandHelper(int32(Incidents.size()))];
			// An incident that cannot happen now still counts as a try, and only a true result
			// adds to the effects. Its name is noted before it happens, so that its consequences
			// stand below it.
			++Effects[Incident.Name].NumTries;
			Note(Incident.Name);
			Effects[Incident.Name].NumEffects += (this->*Incident.Happen)();
			if (HasFailure())
			{
				return MissingPlayers;
			}
		}
	}
	FString Faults = ComeToRest();
	for (const FCheck& Check : Checks)
	{
		// A check may itself take time or move the game on, so the players are awaited before each
		// one and not just once.
		AwaitPlayers();
		if (HasFailure())
		{
			return Faults + MissingPlayers;
		}
		const FString Found = (this->*Check.FindFaults)();
		if (!Found.IsEmpty())
		{
			Faults += FString(TEXT("--- ")) + UTF8_TO_TCHAR(Check.Name) + TEXT(":\n") + Found + TEXT("\n");
		}
	}
	return Faults;
}

FString FEvening::ComeToRest()
{
	constexpr double SecondsUntilAllIsHeard = 3.0, SecondsUntilEffectsEnd = 8.0;
	SetLines(false);
	FString Faults;
	for (FPilotedPlayer& Player : Players)
	{
		FTurn& Turn = Turns[TCHAR_TO_UTF8(*Player.Name)];
		if (!Player.Pilot.IsIdle())
		{
			Player.Pilot.Type(FPilot::StopLine);
		}
		// Dropped without EndTurn: the interrupted deed stays counted as a try but gets neither an
		// effect nor an obstacle.
		Turn.Deed = nullptr;
	}
	Note("All come to rest.");
	for (AKRCreature* const Creature : TActorRange<AKRCreature>(Server->Get()))
	{
		Creature->Destroy(); // It would go on attacking.
	}
	// Whoever still sees the build gun that he has put away would take it out again. While a large town arrives, he hears of it late.
	Advance(SecondsUntilAllIsHeard + NumTownBuildings / TownBuildingsPerSecond);
	// Types lines for all players at once, plays until the last pilot is idle and adds a line to
	// Faults for each one whose failure count has risen. Players with no lines are idle from the
	// start and hold up nobody.
	const auto LetAllDo = [&](TFunctionRef<TArray<FString>(const FPilotedPlayer&)> GetLines)
	{
		std::map<const FPilotedPlayer*, int32> NumFailures;
		for (FPilotedPlayer& Player : Players)
		{
			NumFailures[&Player] = Player.Pilot.GetNumFailures();
			for (const FString& Line : GetLines(Player))
			{
				Player.Pilot.Type(Line);
			}
		}
		while (!std::ranges::all_of(Players, [](const FPilotedPlayer& Player) { return Player.Pilot.IsIdle(); }))
		{
			Tick();
			OnFrame();
			std::ranges::for_each(Players, [](FPilotedPlayer& Player) { Player.Pilot.Tick(DefaultStep); });
			Played += DefaultStep;
		}
		for (const FPilotedPlayer& Player : Players)
		{
			Faults += Player.Pilot.GetNumFailures() == NumFailures[&Player] ? FString() : Player.Name + TEXT(": ") + Player.Pilot.GetFailure() + TEXT("\n");
		}
	};
	// Gives lines only to the dead. The others get none.
	const auto Revive = [](const FPilotedPlayer& Player)
	{
		const auto* const Controller = CastChecked<AKRPlayerController>(Player.World.GetPlayer());
		const AKRCharacterPlayer* const Body = Cast<AKRCharacterPlayer>(Controller->GetControlledCharacter());
		return Body && !Body->IsAliveAndWell() ? TArray<FString>{ TEXT("wait 2"), TEXT("press RightMouseButton"), TEXT("wait until alive") }
											   : TArray<FString>();
	};
	LetAllDo(Revive);
	// A build gun that has only just come out opens its menu first, and behind a popup may wait another.
	constexpr int32 MaxAttempts = 3;
	for (int32 Attempt = 0; Attempt < MaxAttempts; ++Attempt)
	{
		// PutAway is asked anew in each attempt, so it sees what the lines of the attempt before
		// have uncovered.
		LetAllDo([this](const FPilotedPlayer& Player) { return PutAway(Player); });
	}
	for (double Left = SecondsUntilEffectsEnd; Left > 0.0; Left -= DefaultStep)
	{
		Tick();
		OnFrame();
		Played += DefaultStep;
	}
	LetAllDo(Revive); // A fall that had begun before may have killed him.
	return Faults;
}

std::string FEvening::DescribeEffects() const
{
	std::string Text;
	for (const auto& [Name, Effect] : Effects)
	{
		// Gives lines such as "    Name: 3 of 7   It has no effect.", sorted by name because
		// Effects is a map. The obstacle may belong to an earlier try than the last.
		Text += "    " + Name + ": " + std::to_string(Effect.NumEffects) + " of " + std::to_string(Effect.NumTries) + (Effect.Obstacle.IsEmpty() ? "" : "   ")
			+ TCHAR_TO_UTF8(*Effect.Obstacle) + "\n";
	}
	return Text;
}

std::string FEvening::FindIneffective() const
{
	constexpr int32 OftenEnough = 15;
	std::string Text;
	for (const auto& [Name, Effect] : Effects)
	{
		// With 14 tries and no effect a name is still left out, because that may be chance; from
		// 15 on it is reported. A single effect clears it.
		Text += Effect.NumEffects == 0 && Effect.NumTries >= OftenEnough ? Name + "\n" : "";
	}
	return Text;
}

std::string FEvening::DescribeLastDeeds() const
{
	constexpr int32 LinesPerPlayer = 150;
	const int32 MaxLines = LinesPerPlayer * NumPlayers;
	std::string Text;
	// Keeps the end of the list: with 4 players at most 600 lines, so from 1000 it starts at index
	// 400. A shorter list is given whole, since the start cannot fall below 0.
	for (int32 Index = FMath::Max(LastDeeds.Num() - MaxLines, 0); Index < LastDeeds.Num(); ++Index)
	{
		Text += std::string(TCHAR_TO_UTF8(*LastDeeds[Index])) + "\n";
	}
	return Text;
}
