/*
 * Lets a player type random settings at open buildings, and compares the saved values that the
 * table names with a model after each step, at a newcomer's client and after a restart.
 * ForEachValue takes an entry of the table apart. The constructor fills the model with what the
 * buildings hold at the start, and a step then overwrites only the values of its own setting. So a
 * line that disturbs another building or another value in the model is found by the next
 * ExpectModel. World and model go on from one round to the next.
 */
#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerController.h"
#include "Math/RandomStream.h"
#include "PlayFixture.h"
#include "Power/KRPowerConnectionComponent.h"
#include "PowerGrid.h"
#include "Rounds.h"
#include "SavedValues.h"

namespace
{
	/** The buildings that are set, by their names. */
	const TMap<FString, const TCHAR*> Buildings = {
		{ TEXT("Smelter"), TEXT("Machines/Build_Smelter") },
		{ TEXT("Load Shedder"), TEXT("Power/Build_LoadShedder") },
		{ TEXT("Knife Switch"), TEXT("Power/Build_KnifeSwitch") },
		{ TEXT("Lamp Desk"), TEXT("Power/Build_LampDesk") },
		{ TEXT("Yard Lamp"), TEXT("Power/Build_YardLamp") },
		{ TEXT("Sorter"), TEXT("Conveyors/Build_Sorter") },
		{ TEXT("Valve"), TEXT("Pipes/Build_Valve") },
		{ TEXT("Endless Crate"), TEXT("Creative/Build_ItemSpawner") },
		{ TEXT("Endless Cask"), TEXT("Creative/Build_FluidSpawner") },
		{ TEXT("Bottomless Cask"), TEXT("Creative/Build_FluidSink") },
		{ TEXT("Wainhouse"), TEXT("WheeledVehicles/Build_Wainhouse") },
	};

	/** What a player types at an open building, and the only values that it may change there. A class is named without its path. */
	struct FSetting
	{
		// Values holds pairs of path=value, split at blanks, so a value cannot contain one. An
		// empty value also matches a path that the building has not saved, such as a sort rule
		// that is gone.
		const TCHAR *Building, *Line, *Values;
	};
	// Players count colours and outputs from 1, the saved indices from 0, and light and clock are
	// typed in percent: 'light 50 in colour 2' gives Intensity 0.5 and ColorSlotIndex 1.
	const FSetting Settings[] = {
		{ TEXT("Smelter"), TEXT("standby on"), TEXT("mIsProductionPaused=True") },
		{ TEXT("Smelter"), TEXT("standby off"), TEXT("mIsProductionPaused=False") },
		{ TEXT("Smelter"), TEXT("clock 50"), TEXT("mPendingPotential=0.5") },
		{ TEXT("Smelter"), TEXT("clock 75"), TEXT("mPendingPotential=0.75") },
		{ TEXT("Smelter"), TEXT("make Tin Plate"), TEXT("mCurrentRecipe=Recipe_CastTinPlate_C") },
		{ TEXT("Load Shedder"), TEXT("priority 3"), TEXT("mPriority=3") },
		{ TEXT("Load Shedder"), TEXT("priority 0"), TEXT("mPriority=0") },
		{ TEXT("Load Shedder"), TEXT("switch on"), TEXT("mIsSwitchOn=True") },
		{ TEXT("Load Shedder"), TEXT("name Pumps"), TEXT("mHasBuildingTag=True mBuildingTag=Pumps") },
		{ TEXT("Knife Switch"), TEXT("switch on"), TEXT("mIsSwitchOn=True") },
		{ TEXT("Knife Switch"), TEXT("switch off"), TEXT("mIsSwitchOn=False") },
		{ TEXT("Knife Switch"), TEXT("name Mill"), TEXT("mHasBuildingTag=True mBuildingTag=Mill") },
		{ TEXT("Lamp Desk"), TEXT("light on"), TEXT("mIsEnabled=True") },
		{ TEXT("Lamp Desk"), TEXT("light off"), TEXT("mIsEnabled=False") },
		{ TEXT("Lamp Desk"), TEXT("light 50 in colour 2"), TEXT("mIsEnabled=True mLightControlData.Intensity=0.5 mLightControlData.ColorSlotIndex=1") },
		{ TEXT("Yard Lamp"), TEXT("light on"), TEXT("mIsEnabled=True") },
		{ TEXT("Yard Lamp"), TEXT("light off"), TEXT("mIsEnabled=False") },
		{ TEXT("Yard Lamp"), TEXT("light 25 in colour 4"), TEXT("mIsEnabled=True mLightControlData.Intensity=0.25 mLightControlData.ColorSlotIndex=3") },
		{ TEXT("Sorter"), TEXT("sort none"), TEXT("mSortRules[0].ItemClass= mSortRules[0].OutputIndex=") },
		{ TEXT("Sorter"), TEXT("sort to 2 Clay"), TEXT("mSortRules[0].ItemClass=Desc_Clay_C mSortRules[0].OutputIndex=1") },
		{ TEXT("Valve"), TEXT("limit flow to 2"), TEXT("mUserFlowLimit=2") },
		{ TEXT("Valve"), TEXT("limit flow no more"), TEXT("mUserFlowLimit=-1") },
		{ TEXT("Endless Crate"), TEXT("supply 5 Clay"), TEXT("mItemRateLimit=5 mItemDescriptor=Desc_Clay_C") },
		{ TEXT("Endless Crate"), TEXT("supply 0 Tin Ore"), TEXT("mItemRateLimit=0 mItemDescriptor=Desc_TinOre_C") },
		{ TEXT("Endless Cask"), TEXT("supply 5 Water"), TEXT("mSpawnRate=5 mResourceType=Desc_Water_C") },
		{ TEXT("Endless Cask"), TEXT("pressure 7"), TEXT("mPressure=7") },
		{ TEXT("Endless Cask"), TEXT("flow off"), TEXT("mIsEnabled=False") },
		{ TEXT("Endless Cask"), TEXT("flow on"), TEXT("mIsEnabled=True") },
		{ TEXT("Bottomless Cask"), TEXT("swallow 3 above 1"), TEXT("mSinkRate=3 mMinimumContent=1") },
		{ TEXT("Bottomless Cask"), TEXT("flow off"), TEXT("mIsEnabled=False") },
		{ TEXT("Wainhouse"), TEXT("load"), TEXT("mIsInLoadMode=True") },
		{ TEXT("Wainhouse"), TEXT("unload"), TEXT("mIsInLoadMode=False") },
	};

	/** Compares what players have set with a model, which knows nothing but the table above. */
	class SettingsOfPlayers : public FPlayFixture
	{
	public:
		SettingsOfPlayers()
		{
			Server = &Open(FreeBuilding);
			int32 Index = 0;
			for (const auto& [Name, Class] : Buildings)
			{
				SpawnBuilding<AKRBuildable>(*Server, Class, FVector(1000, 2000 * Index++, 0));
			}
			Wire(FindComponent<UKRPowerConnectionComponent>(Find(*Server, TEXT("Lamp Desk")), TEXT("DownstreamConnection")),
				GetSocket(Find(*Server, TEXT("Yard Lamp"))));
			Join(TEXT("Ada"));
			for (const FSetting& Setting : Settings)
			{
				// The model starts with what the buildings hold now, for all paths in the table,
				// so that a value is also checked before its own setting has been drawn.
				ForEachValue(Setting, [this](const FString& Building, const FString& Path, const FString&)
					{ Model.FindOrAdd(Building).Add(Path, GetSavedValues(Find(*Server, Building)).FindRef(Path)); });
			}
		}

		static AKRBuildable* Find(UWorld* World, const FString& Name)
		{
			const UClass* const Class = LoadContentClass(Buildings.FindChecked(Name));
			const TArray<AKRBuildable*> Found = FindStandingBuildings(World).FilterByPredicate([Class](const AKRBuildable* Each) { return Each->IsA(Class); });
			return Found.IsEmpty() ? nullptr : Found[0];
		}

		/** Calls a function with the building, the path and the value of each value that a setting changes. The lamp behind the desk is set with it. */
		static void ForEachValue(const FSetting& Setting, TFunctionRef<void(const FString&, const FString&, const FString&)> Function)
		{
			TArray<FString> Values;
			FString(Setting.Values).ParseIntoArrayWS(Values);
			for (const FString& Each : Values)
			{
				FString Path, Value;
				Each.Split(TEXT("="), &Path, &Value);
				Function(Setting.Building, Path, Value);
				// The lamp hangs at the desk's downstream connection and takes over what is set
				// there. The reverse does not hold: a line at the lamp leaves the model of the
				// desk alone.
				if (FString(Setting.Building) == TEXT("Lamp Desk"))
				{
					Function(TEXT("Yard Lamp"), Path, Value);
				}
			}
		}

		void ExpectModel(UWorld* World, const FString& When) const
		{
			for (const auto& [Name, Expected] : Model)
			{
				const AKRBuildable* const Building = Find(World, Name);
				// A fatal assertion leaves only this function, so the loops of the test ask
				// HasFailure before they go on.
				ASSERT_TRUE(Building) << TCHAR_TO_UTF8(*(Name + When));
				const FSavedValues Actual = GetSavedValues(Building);
				for (const auto& [Path, Value] : Expected)
				{
					FString Top = Path;
					// Cuts the path down to the property of the class: mSortRules[0].ItemClass
					// becomes mSortRules[0] and then mSortRules. Without a separator, Split leaves
					// Top as it is.
					Path.Split(TEXT("."), &Top, nullptr);
					Top.Split(TEXT("["), &Top, nullptr);
					const FProperty* const Property = Building->GetClass()->FindPropertyByName(*Top);
					const FString Found = Actual.FindRef(Path);
					// A client receives only replicated properties, so the others are not compared
					// there.
					const bool bIsKnown = World->GetNetMode() != NM_Client || Property->HasAnyPropertyFlags(CPF_Net);
					// A class is saved with its path, and such a text ends with a dot, the name
					// and a quote, while the table has the name alone.
					EXPECT_TRUE(!bIsKnown || Found == Value || Found.EndsWith(TEXT(".") + Value + TEXT("'")))
						<< TCHAR_TO_UTF8(*FString::Printf(TEXT("%s, %s is '%s' instead of '%s' %s"), *Name, *Path, *Found, *Value, *When));
				}
			}
		}

		TMap<FString, FSavedValues> Model;
	};
}

TEST_F(SettingsOfPlayers, StaySetWhateverElseIsSetAndForWhoJoinsLaterAndAfterARestart)
{
	const FRounds Rounds(3);
	for (int32 Round = Rounds.First; Round < Rounds.End && !HasFailure(); ++Round)
	{
		const FRandomStream Random(SeedOf(Round));
		for (int32 Step = 0; Step < 20 && !HasFailure(); ++Step)
		{
			const FSetting& Setting = Settings[Random.RandHelper(int32(std::size(Settings)))];
			// The player starts 900 before the building, so that a step does not depend on where
			// the last one ended.
			const FVector Place = Find(*Server, Setting.Building)->GetActorLocation() + FVector(-900, 0, 100);
			(*Server)->GetFirstPlayerController()->GetPawn()->TeleportTo(Place, FRotator::ZeroRotator);
			ASSERT_TRUE(Play({ TEXT("wait 0.3"), FString(TEXT("walk to ")) + Setting.Building, TEXT("open"), Setting.Line, TEXT("wait 0.2"), TEXT("close") }));
			ForEachValue(Setting, [this](const FString& Building, const FString& Path, const FString& Value) { Model[Building].Add(Path, Value); });
			ExpectModel(*Server, FString::Printf(TEXT("after '%s' at the %s in round %d"), Setting.Line, Setting.Building, Round));
		}
		FTestWorld& Newcomer = OpenClient(*Server, TEXT("?Name=Ben"));
		Advance(2.0);
		// The newcomer gets the state as a whole, and not change by change as Ada's client did.
		ExpectModel(Newcomer, FString::Printf(TEXT("for a newcomer in round %d"), Round));
		CloseWorld(Newcomer);

		// Takes the reference before the list is emptied, since the world is closed only
		// afterwards.
		FTestWorld& Client = Players.front().World;
		Players.clear();
		CloseWorld(Client);
		Server = &Restart(*Server);
		ExpectModel(*Server, FString::Printf(TEXT("after the restart in round %d"), Round));
		// The next round needs a player again.
		Join(TEXT("Ada"));
	}
}
