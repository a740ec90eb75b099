#pragma once

#include "Ledger.h"
#include "Math/RandomStream.h"
#include "PlayFixture.h"
#include "RoughLines.h"

#include <algorithm>
#include <map>
#include <string>

class FEvening;

/** Something that a player can do, as lines for his pilot. */
struct FDeed
{
	const char* Name;
	/** Returns the lines, or none if he cannot do it now. */
	TArray<FString> (FEvening::*Plan)(FPilotedPlayer& Player);
	/** What the server must see of his body at least once while he does it. Null if the lines fail when they have no effect. */
	bool (*IsUnderWay)(const AKRCharacterPlayer& Body) = nullptr;
};

/** Something that happens to the whole game. */
struct FIncident
{
	const char* Name;
	/** Returns false if it cannot happen now. */
	bool (FEvening::*Happen)();
};

/** Something that must hold once all players have put their things away and the lines are quiet. */
struct FCheck
{
	const char* Name;
	/** Returns one line for each fault. */
	FString (FEvening::*FindFaults)();
};

/**
 * Players on bad lines who do at random what players can do in the sample factory, while the server saves, restarts and runs out of power.
 * The seed decides everything that happens.
 */
class FEvening : public FPlayFixture
{
public:
	/**
	 * There are at least four players. Beside the sample factory stand about as many other buildings as InNumTownBuildings tells. With bInAuditsAlways, all
	 * items are counted each second, so that the list of deeds tells when some were lost. Half of what the players do are the deeds whose names stand in
	 * InFavourites, if there are any.
	 */
	FEvening(int32 InSeed, int32 InNumPlayers, int32 InNumTownBuildings, bool bInAuditsAlways, const FString& InFavourites);
	virtual ~FEvening() override;

	/** Opens the sample factory, and lets the players in. */
	void Begin();
	/** Lets everybody do something for a while, then lets the lines fall quiet and checks everything. Returns the faults. */
	FString PlayRound(double Seconds);

	/** Returns how often each deed and incident was tried, how often it took effect, and what kept it from doing so the last time. */
	std::string DescribeEffects() const;
	/** Returns the deeds and incidents that never took effect although they were tried often. */
	std::string FindIneffective() const;
	std::string DescribeLastDeeds() const;

private:
	/** What stands on empty ground for the deeds that need it. Nobody builds or dismantles there. */
	static inline const FVector Ladder{ -14000, 7000, 0 }, TubeStart{ -14000, 9000, 0 }, TubeEnd{ -11000, 9000, 0 }, LineStart{ -14000, 12000, 0 },
		LineEnd{ -8000, 12000, 0 }, DraftingYard{ -6000, 5000, 0 };

	static constexpr double SizeOfMap = 150000.0;

	/** The village has rows of four things. Between the columns, players can walk. */
	static constexpr double VillageSpacing = 1600.0;
	static constexpr int32 NumVillagePlaces = 20;
	static FVector GetVillagePlace(int32 Index) { return FVector(4000, 2500, 0) + FVector(Index % 4, Index / 4, 0) * VillageSpacing; }

	/** What a player is doing. */
	struct FTurn
	{
		const FDeed* Deed = nullptr;
		/** The deed, and which of its forms he has chosen. */
		std::string Name;
		int32 NumFailuresBefore = 0;
		double Since = 0.0;
		TFunction<bool()> HasEffect;
		bool bWasSeen = false;
		bool bWasStopped = false;
	};
	struct FEffect
	{
		int32 NumTries = 0;
		int32 NumEffects = 0;
		/** Why the last try that failed did so. */
		FString Obstacle;
	};

	static const std::vector<FDeed> Deeds;
	static const std::vector<FIncident> Incidents;
	static const std::vector<FCheck> Checks;

	virtual void OnFrame() override;
	/** Gives the players what others buy in many evenings, and leaves some of it to them. */
	void UnlockProgress();
	/** Pays for a shipment and reads a memory reel, so that the players can send the one and learn from the other. */
	void PrepareRewards();
	/** Builds one of each thing that players use, on the meadow. */
	void BuildVillage();
	/** Builds a tube with a mouth at each end. */
	void BuildTube();
	/** Repeats the tinworks in the north of the map until it has NumTownBuildings more buildings, and lets trucks drive in the south and the west. */
	void BuildTown();
	/** Gives a player materials and gear again. Takes from a full bag what he has gathered, so that he can go on taking things. */
	void Supply(const FPilotedPlayer& Player);
	void SupplyAll()
	{
		std::ranges::for_each(Players, [this](const FPilotedPlayer& Player) { Supply(Player); });
	}
	void EndTurn(FPilotedPlayer& Player, FTurn& Turn);
	void BeginTurn(FPilotedPlayer& Player, FTurn& Turn);
	const FDeed& PickDeed();
	/** Returns the server's body of a player, also while he drives. Null if he has none. */
	AKRCharacterPlayer* FindBody(const FString& Name) const;
	/** Waits until all players are in the server's world. */
	void AwaitPlayers();
	/** Lets players join at the same moment. */
	void JoinAll(const TArray<FString>& Names);
	/** Waits until all players have come with the server into its new world. */
	bool AwaitNewWorld(const UWorld* OldWorld);
	/** Returns the lines with which he ends what he is busy with. */
	TArray<FString> PutAway(const FPilotedPlayer& Player) const;
	/** Tells what may keep a player from doing something. */
	static FString DescribeState(const FPilotedPlayer& Player);
	/** Returns the names of the inputs that are turned off for a player. */
	static TArray<FString> GetDisabledInputs(const AKRPlayerController& Controller);
	void Note(const std::string& Text);
	/** Lets everybody put everything away, and returns those who cannot. */
	FString ComeToRest();
	void SetLines(bool bBad);
	/**
	 * Lets time pass for a player's line, or its trouble would last until the server gives him up. Returns false while his machine stands still, so that he
	 * cannot do anything.
	 */
	bool TickLine(const FPilotedPlayer& Player, double Seconds);

	// --- What the deeds choose from ---

	template<class T> const T& PickOne(const TArray<T>& All) { return All[Random.RandHelper(All.Num())]; }
	/** Returns the actors of a class that are within reach of a short walk and that a condition accepts. */
	template<class T> TArray<T*> FindNear(FPilotedPlayer& Player, double Distance, TFunctionRef<bool(T&)> Condition);
	FVector PickPlace(FPilotedPlayer& Player, double MinDistance, double MaxDistance);
	/** Returns whether he stands near the ladder, the tube or the line that the deeds need. */
	bool IsOnPlayground(const FPilotedPlayer& Player) const;
	/** Returns whether a player stands on a truck or a train. */
	static bool IsOnRoof(const AKRCharacterPlayer& Body);
	FString PickBelonging(FPilotedPlayer& Player);
	/** Returns the name of a drone port. */
	FString PickPort(FPilotedPlayer& Player);
	/** Returns what one of the memory reels offers that were read. */
	FString PickLesson(FPilotedPlayer& Player);
	/** Returns the name of something in the central storage. */
	FString PickStored();
	/** Returns the name of a train station. */
	FString PickStation();
	/** Returns the name of a path that a truck can follow. */
	FString PickPath();

	/**
	 * Replaces ITEM in a line by something that he carries, STORED by something in the central storage, PORT and STATION by the name of a drone port and of
	 * a train station, PATH by that of a saved path, LESSON by what a memory reel offers, and N by a small number. Returns an empty line if there is no
	 * such thing.
	 */
	FString FillIn(FPilotedPlayer& Player, const TCHAR* Line);
	/** Puts him somewhere if he stands on his feet, because the way there is long. Returns whether he is there. */
	bool Bring(FPilotedPlayer& Player, const FVector& Place);
	/** Returns the lines with which he takes a piece of gear in place of what he has in his hands or on his back. */
	static TArray<FString> TakeUp(FPilotedPlayer& Player, const TCHAR* Gear);

	// --- Deeds ---

	TArray<FString> Stroll(FPilotedPlayer& Player);
	TArray<FString> Visit(FPilotedPlayer& Player);
	TArray<FString> Build(FPilotedPlayer& Player);
	TArray<FString> Wire(FPilotedPlayer& Player);
	TArray<FString> LayBelt(FPilotedPlayer& Player);
	TArray<FString> LayPipeline(FPilotedPlayer& Player);
	TArray<FString> LayFloor(FPilotedPlayer& Player);
	TArray<FString> DraftBlueprint(FPilotedPlayer& Player);
	TArray<FString> BuildBlueprint(FPilotedPlayer& Player);
	TArray<FString> Dismantle(FPilotedPlayer& Player);
	/** Slabs and what else has no actor of its own. */
	TArray<FString> DismantleSlab(FPilotedPlayer& Player);
	TArray<FString> Use(FPilotedPlayer& Player);
	TArray<FString> Drive(FPilotedPlayer& Player);
	TArray<FString> DriveTrain(FPilotedPlayer& Player);
	TArray<FString> LayTrack(FPilotedPlayer& Player);
	TArray<FString> DismantleTrack(FPilotedPlayer& Player);
	TArray<FString> EditTimeTable(FPilotedPlayer& Player);
	TArray<FString> KeepPath(FPilotedPlayer& Player);
	TArray<FString> OpenDropPod(FPilotedPlayer& Player);
	TArray<FString> Drop(FPilotedPlayer& Player);
	TArray<FString> Equip(FPilotedPlayer& Player);
	TArray<FString> Die(FPilotedPlayer& Player);
	TArray<FString> Paint(FPilotedPlayer& Player);
	TArray<FString> PressKeys(FPilotedPlayer& Player);
	TArray<FString> DoSomethingSmall(FPilotedPlayer& Player);
	TArray<FString> Climb(FPilotedPlayer& Player);
	TArray<FString> RideTube(FPilotedPlayer& Player);
	TArray<FString> RideWire(FPilotedPlayer& Player);
	TArray<FString> RideRoof(FPilotedPlayer& Player);
	TArray<FString> FlyWithJetPack(FPilotedPlayer& Player);
	TArray<FString> Fight(FPilotedPlayer& Player);
	TArray<FString> SendDrone(FPilotedPlayer& Player);

	// --- Incidents ---

	bool SaveGame();
	bool Reconnect();
	bool RestartServer();
	bool Travel();
	bool ChangeSeason();
	bool OverloadCircuit();
	bool RestorePower();
	/** Gathers all players around one thing, and lets them do the same with it at the same moment. */
	bool RushToOneThing();
	/** Books what a building that players have not paid for counts for. */
	void BookCost(const AKRBuildable& Building, int32 Sign);

	// --- Checks ---

	FString FindDifferentWorlds();
	FString FindDifferentBelongings();
	FString FindLostItems();
	FString FindWrongNetworks();
	FString FindWarnings();
	FString FindChangedByLoads() { return std::exchange(ValuesChangedByLoads, FString()); }
	FString FindWrongIndexes() { return std::exchange(WrongIndexes, FString()); }
	/** Compares, on all machines, what UKRActorIndex finds with all actors of the world. */
	void CompareActorIndexes();
	/** Notes the new warnings, so that they stand between the deeds that they follow. */
	void GatherWarnings();
	/** Finds players who are elsewhere on their own machines. At the end, whoever rides on a truck or a train gets off. */
	FString FindMisplacedPlayers();
	/** Looks for numbers that are not finite, on all machines. */
	FString FindWrongNumbers();
	/** Lets everybody walk, take the build gun and jump. Somebody who stands between buildings may turn to all sides. */
	FString FindDeadKeys();

	const int32 Seed;
	const int32 NumPlayers;
	const int32 NumTownBuildings;
	static constexpr double TownBuildingsPerSecond = 400.0; // At least so many reach a client.
	const bool bAuditsAlways;
	const FString Favourites;
	FRandomStream Random;
	FRoughLines Lines;
	FLogLines Log;
	FLedger Ledger;
	FDelegateHandle LoadHandle, FrameHandle;
	FString Warnings;
	FString ValuesChangedByLoads;
	FString WrongIndexes;
	double Played = 0.0;
	double NextAudit = 0.0;
	double NextComparison = 0.0;
	FString LastAudit;
	/** Which of its forms the deed takes that is being planned, if the effects of each are counted. */
	FString Form;
	/** Tells whether the server shows the effect of the deed that is being planned. Empty if its lines fail when they have none. */
	TFunction<bool()> HasEffect;
	std::map<std::string, FTurn> Turns;
	std::map<std::string, FEffect> Effects;
	TArray<FString> LastDeeds;
};
