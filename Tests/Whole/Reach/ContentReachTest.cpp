/*
 * Plays a sample game through and then checks the loaded content under /Game/ against what that
 * course reached. The fixture's constructor opens the map, loads the content and plays the course;
 * only then do the tests read its items, recipes, looks, unlocks and faults. The helpers build
 * sets of classes, partly by walking all live objects, so they see only what has been loaded by
 * then. Apart from the noise test, the tests end by comparing joined fault lines with an empty
 * string, so one failure shows the whole list.
 */
#include "AI/KRNoise.h"
#include "Buildings.h"
#include "ContentClass.h"
#include "Engine/DataTable.h"
#include "EngineUtils.h"
#include "Factory/KRFactoryCustomizationDescriptor.h"
#include "GameCourse.h"
#include "Narrative/KRMessage.h"
#include "Player/KREmote.h"
#include "Player/KRPlayerCustomizationDesc.h"
#include "Progression/KRDependencyTypes.h"
#include "Progression/KRGamePhase.h"
#include "Progression/KRResourceSinkSettings.h"
#include "Progression/KRUnlockTypes.h"
#include "Resources/KRBuildDescriptor.h"
#include "Resources/KREquipmentDescriptor.h"
#include "Resources/KRPowerShardDescriptor.h"
#include "Resources/KRResourceDeposit.h"
#include "Resources/KRTapeData.h"
#include "UObject/ContentFiles.h"
#include "UObject/UObjectIterator.h"
#include "ValueOf.h"
#include "WorldFixture.h"

#include <optional>

namespace
{
	/** The properties that name items which something takes or burns. The ingredients of recipes come on top. */
	const TCHAR* const TakingProperties[] = { TEXT("mCost"), TEXT("mCosts"), TEXT("mCostToUse"), TEXT("mUnlockCost"), TEXT("mDefaultFuelClasses"),
		TEXT("mFuelTypes"), TEXT("mFuelItemClass"), TEXT("mFuelClass"), TEXT("mAllowedAmmoClasses") };

	/** Content that no player has to reach, with the reason. */
	const TMap<FString, const TCHAR*> Exceptions = {
		{ TEXT("Desc_BuildGun_C"), TEXT("Every player has the build gun. It never lies in an inventory.") },
		{ TEXT("Ammo_Mud_C"), TEXT("Only creatures throw it.") },
		{ TEXT("Desc_Keepsake_C"), TEXT("Picking it up unlocks a research tree.") },
		{ TEXT("Recipe_PointsLever_C"), TEXT("Tracks bring the levers of their switches.") },
		{ TEXT("Recipe_Trestle_C"), TEXT("The hologram of the railroad's trestle stays where it appeared, and has no length.") },
		{ TEXT("Recipe_YardStore_C"), TEXT("The hologram of a drafting yard builds it.") },
	};

	// The path begins with the outermost package, so objects nested in an asset or placed on a map
	// under /Game/ count too, while native classes under /Script/ do not.
	bool IsContent(const UObject* Object) { return Object->GetPathName().StartsWith(TEXT("/Game/")); }

	/** Returns the items that can lie in an inventory, a pipe or on a belt. */
	TArray<UClass*> GetAllItems()
	{
		return GetContentClasses(UKRItemDescriptor::StaticClass())
			.FilterByPredicate(
				[](UClass* Class)
				{
					const EResourceForm Form = UKRItemDescriptor::GetForm(Class);
					const bool bIsMatter = Form == EResourceForm::RF_SOLID || Form == EResourceForm::RF_LIQUID || Form == EResourceForm::RF_GAS;
					// The exceptions are looked up by class name, so their keys need the _C ending
					// of Blueprint classes.
					return bIsMatter && !Class->IsChildOf<UKRBuildDescriptor>() && !Class->IsChildOf<UKRFactoryCustomizationDescriptor>()
						&& !Class->IsChildOf<UKRPlayerCustomizationDesc>() && !Exceptions.Contains(Class->GetName());
				});
	}

	/** Returns the items that something in the content takes, and those that are of use by themselves. */
	TSet<UClass*> GetUsefulItems(const FGameCourse& Course)
	{
		TSet<UClass*> Useful;
		// By default this range leaves out class default objects. RF_NoFlags brings them in, and
		// they hold the values set in Blueprint classes.
		for (const UObject* const Object : TObjectRange<UObject>(RF_NoFlags))
		{
			for (const TCHAR* const Property : IsContent(Object) ? TConstArrayView<const TCHAR*>(TakingProperties) : TConstArrayView<const TCHAR*>())
			{
				Useful.Append(GetNamedClasses(Object, Property));
			}
		}
		// Only recipes that the course obtained count. An ingredient of a recipe that nobody gets
		// is not useful because of it.
		for (UClass* const Recipe : Course.Recipes)
		{
			Useful.Append(GetNamedClasses(Recipe->GetDefaultObject(), TEXT("mIngredients")));
		}
		// A row in either points table is enough to make an item useful, even when no recipe or
		// price takes it.
		for (const UDataTable* const Table : { UKRResourceSinkSettings::GetPointsDataTablePtr().LoadSynchronous(),
				 UKRResourceSinkSettings::GetExplorationPointsDataTablePtr().LoadSynchronous() })
		{
			TArray<FResourceSinkPointsData*> Rows;
			Table->GetAllRows(TEXT("GetUsefulItems"), Rows);
			for (const FResourceSinkPointsData* const Row : Rows)
			{
				Useful.Add(Row->ItemClass);
			}
		}
		for (UClass* const Item : GetAllItems())
		{
			if (Item->IsChildOf<UKREquipmentDescriptor>() || Item->IsChildOf<UKRPowerShardDescriptor>())
			{
				Useful.Add(Item);
			}
		}
		return Useful;
	}

	/** Returns the classes that the rewards of the seasonal events name. */
	TSet<UClass*> GetSeasonalRewards()
	{
		TSet<UClass*> Rewards;
		for (const UKRUnlock* const Unlock : TObjectRange<UKRUnlock>(RF_NoFlags))
		{
			// An unlock's path includes the asset that holds it, so the folder tells whether it
			// belongs to an event.
			const bool bIsSeasonal = Unlock->GetPathName().StartsWith(TEXT("/Game/Seasons/"));
			for (const TCHAR* const Property : { TEXT("mRecipes"), TEXT("mItemsToGive") })
			{
				Rewards.Append(bIsSeasonal ? GetNamedClasses(Unlock, Property) : TArray<UClass*>());
			}
		}
		return Rewards;
	}

	/** Returns the looks that every player has from the start. */
	TSet<UClass*> GetDefaultLooks()
	{
		TSet<UClass*> Looks;
		Looks.Append(GetNamedClasses(LoadContentClass(TEXT("Character/Char_Player"))->GetDefaultObject(), TEXT("mDefaultPlayerCustomization")));
		for (UClass* const Look : GetContentClasses(UKRPlayerCustomizationDesc::StaticClass()))
		{
			if (UKRPlayerCustomizationDesc::IsUnlockedByDefault(Look))
			{
				Looks.Add(Look);
			}
		}
		return Looks;
	}

	/** Returns why an unlock gives nothing that the players do not have yet, or nothing. Adds what it gives to the classes that they have. */
	FString FindFaultOf(const FGameCourse& Course, UKRUnlock* Unlock, TSet<UClass*>& Owned)
	{
		// Searches the items of the finished course. It therefore tells whether a shard can be had
		// at all, not whether it comes before the unlock.
		const auto HasShard = [&Course](EPowerShardType Type)
		{
			for (UClass* const Item : Course.Items)
			{
				if (Item->IsChildOf<UKRPowerShardDescriptor>() && UKRPowerShardDescriptor::GetPowerShardType(Item) == Type)
				{
					return true;
				}
			}
			return false;
		};
		if ((Unlock->IsA<UKRUnlockBuildOverclock>() && !HasShard(EPowerShardType::PST_Overclock))
			|| (Unlock->IsA<UKRUnlockBuildProductionBoost>() && !HasShard(EPowerShardType::PST_ProductionBoost)))
		{
			return TEXT("the players cannot get the shards for it");
		}
		// The class defaults serve as the empty form: an unlock whose properties all equal them
		// was never filled in.
		const UObject* const Blank = Unlock->GetClass()->GetDefaultObject();
		bool bHasValues = false, bGives = false;
		for (const FProperty* const Property : TFieldRange<FProperty>(Unlock->GetClass()))
		{
			bHasValues = true;
			bGives |= !Property->Identical_InContainer(Unlock, Blank);
			// Unlocks that hand out items are skipped here, since items may be given repeatedly.
			// Their classes never enter Owned, but their properties still count for bGives.
			for (UClass* const Class : Unlock->IsA<UKRUnlockGiveItem>() ? TArray<UClass*>() : GetNamedClasses(Unlock, Property->GetFName()))
			{
				// Only these kinds are kept for good, so a second grant of one has no effect.
				// Other classes may be named again without a fault.
				const bool bIsLasting = Class->IsChildOf<UKRRecipe>() || Class->IsChildOf<UKRPlayerCustomizationDesc>() || Class->IsChildOf<UKREmote>()
					|| Class->IsChildOf<UKRTapeData>();
				if (bIsLasting && Owned.Contains(Class))
				{
					return TEXT("the players already have ") + Class->GetName();
				}
				Owned.Add(Class);
			}
		}
		// A class without any properties passes, as there is nothing to fill in. If there are
		// properties and all are at their defaults, the unlock is at fault unless it is for
		// information only.
		return bHasValues && !bGives && !Unlock->IsA<UKRUnlockInfoOnly>() ? TEXT("it names nothing") : TEXT("");
	}

	// The converted text lives only until the end of the full expression, so it is copied into the
	// std::string at once.
	std::string Join(const TArray<FString>& Lines) { return TCHAR_TO_UTF8(*FString::Join(Lines, TEXT("\n"))); }
}

/** Follows the sample game from the landing to its end. */
class ContentReach : public FWorldFixture
{
public:
	ContentReach()
	{
		World = OpenWorld(TEXT("/Game/Maps/Start"));
		// A failed expectation does not stop the constructor, so the course is still played and
		// the tests still run.
		EXPECT_EQ(FContentFiles::Get().LoadAll(TEXT("/Game/")), 0);
		GetContentClasses(UObject::StaticClass()); // Keeps them, because recipes refer to machines only by path.
		Course.emplace(World);
		Course->Play();
	}

	UWorld* World = nullptr;
	// Optional because the course needs the world, which exists only once the constructor's body
	// runs.
	std::optional<FGameCourse> Course;
};

TEST_F(ContentReach, EveryPriceCanBePaidAndEveryRecipeBeMadeWhenItIsDue) { EXPECT_EQ(Join(Course->Faults), ""); }

TEST_F(ContentReach, EveryItemHasASourceAndAUse)
{
	const TSet<UClass*> Useful = GetUsefulItems(*Course), Seasonal = GetSeasonalRewards();
	TArray<FString> Faults;
	for (UClass* const Item : GetAllItems())
	{
		// Source and use are judged separately, so one item can add two lines.
		if (!Course->Items.Contains(Item) && !Seasonal.Contains(Item))
		{
			Faults.Add(Item->GetName() + TEXT(" has no source"));
		}
		if (!Useful.Contains(Item))
		{
			Faults.Add(Item->GetName() + TEXT(" has no use"));
		}
	}
	EXPECT_EQ(Join(Faults), "");
}

TEST_F(ContentReach, EveryRecipeAndEveryLookIsUnlockedBySomething)
{
	const TSet<UClass*> Defaults = GetDefaultLooks(), Seasonal = GetSeasonalRewards();
	TArray<FString> Faults;
	for (UClass* const Base : { UKRRecipe::StaticClass(), UKRPlayerCustomizationDesc::StaticClass(), UKREmote::StaticClass(), UKRTapeData::StaticClass() })
	{
		for (UClass* const Class : GetContentClasses(Base))
		{
			if (!Course->Recipes.Contains(Class) && !Course->Looks.Contains(Class) && !Defaults.Contains(Class) && !Seasonal.Contains(Class)
				&& !Exceptions.Contains(Class->GetName()))
			{
				Faults.Add(Class->GetName());
			}
		}
	}
	EXPECT_EQ(Join(Faults), "");
}

TEST_F(ContentReach, EveryUnlockGivesSomethingNew)
{
	TArray<FString> Faults;
	// Grows from unlock to unlock, so the order of the course decides which one is blamed. If the
	// third and the seventh both give the same recipe, the third passes and the seventh is
	// reported.
	TSet<UClass*> Owned = GetDefaultLooks();
	for (const auto& [Owner, Unlock] : Course->Unlocks)
	{
		// A message may bring early what a schematic holds for worlds that skip the messages.
		const FString Fault = Owner->IsA<UKRMessage>() ? FString() : FindFaultOf(*Course, Unlock, Owned);
		if (!Fault.IsEmpty())
		{
			Faults.Add(FString::Printf(TEXT("%s: %s is without effect, because %s"), *Owner->GetName(), *Unlock->GetClass()->GetName(), *Fault));
		}
	}
	EXPECT_EQ(Join(Faults), "");
}

TEST_F(ContentReach, EveryKindOfActorStandsOnAMapOrIsNamedBySomethingElse)
{
	// Opened only so that the actors on these maps are among the live objects walked below.
	for (const TCHAR* const Other : { TEXT("/Game/Maps/Reedmarsh"), TEXT("/Game/Maps/Start_Glow") })
	{
		OpenWorld(Other);
	}
	TSet<const UClass*> Used;
	for (const UObject* const Object : TObjectRange<UObject>(RF_NoFlags))
	{
		// Every loaded class has a default object, which would make each class prove its own use.
		// A default object therefore counts only for the parents. With B derived from A, the
		// default object of B marks A, while a placed B marks both.
		for (const UClass* Class = Object->HasAnyFlags(RF_ClassDefaultObject) ? Object->GetClass()->GetSuperClass() : Object->GetClass(); Class;
			Class = Class->GetSuperClass())
		{
			Used.Add(Class);
		}
		for (const FProperty* const Property : TFieldRange<FProperty>(Object->GetClass()))
		{
			for (const UClass* const Named : GetNamedClasses(Object, Property->GetFName()))
			{
				// A class that merely names itself is not used by that.
				if (Named != Object->GetClass())
				{
					Used.Add(Named);
				}
			}
		}
	}
	TArray<FString> Faults;
	for (UClass* const Class : GetContentClasses(AActor::StaticClass()))
	{
		if (!Used.Contains(Class))
		{
			Faults.Add(Class->GetName());
		}
	}
	EXPECT_EQ(Join(Faults), "");
}

TEST_F(ContentReach, TheScannerLearnsToFindEveryKindOfNode)
{
	TArray<FScannableResourcePair> Known;
	for (const auto& [Owner, Unlock] : Course->Unlocks)
	{
		// The cast gives null for other kinds of unlock, which then add an empty array.
		const UKRUnlockScannableResource* const Lesson = Cast<UKRUnlockScannableResource>(Unlock);
		Known.Append(Lesson ? Lesson->GetResourcesToAddToScanner() : TArray<FScannableResourcePair>());
	}
	TArray<FString> Faults;
	for (TActorIterator<AKRResourceNodeBase> It(World); It; ++It)
	{
		// The resource and the node type must match together: knowing a resource in one type of
		// node does not cover it in another. Deposits need no scanner entry.
		if (!It->IsA<AKRResourceDeposit>() && !Known.Contains(FScannableResourcePair{ It->GetResourceClass(), It->GetResourceNodeType() }))
		{
			// Many nodes share a class, so each class is listed once.
			Faults.AddUnique(It->GetClass()->GetName());
		}
	}
	EXPECT_EQ(Join(Faults), "");
}

TEST_F(ContentReach, EveryNoiseCanBeHeard)
{
	for (UClass* const Noise : GetContentClasses(UKRNoise::StaticClass()))
	{
		for (const TCHAR* const Property : { TEXT("mMaxRange"), TEXT("mLoudness") })
		{
			// Zero fails as well as a negative value. Each failure is reported by itself, with the
			// name of the noise.
			EXPECT_GT(ValueOf<float>(Noise->GetDefaultObject(), Property), 0.f) << testing::PrintToString(Noise->GetName());
		}
	}
}

TEST_F(ContentReach, EveryTierHasAMilestoneAndEveryPhaseBeginsWithAMessage)
{
	TArray<FString> Faults;
	TSet<int32> Tiers;
	for (UClass* const Schematic : GetContentClasses(UKRSchematic::StaticClass()))
	{
		if (UKRSchematic::GetType(Schematic) == ESchematicType::EST_Milestone)
		{
			Tiers.Add(UKRSchematic::GetTechTier(Schematic));
		}
	}
	TSet<EGamePhase> Announced;
	bool bHasEnd = false;
	// Without RF_NoFlags the class default objects stay out, so only real messages can announce a
	// phase.
	for (const UKRMessage* const Message : TObjectRange<UKRMessage>())
	{
		// Messages from outside the content get a null trigger, which both casts below turn into
		// null again.
		const UObject* const Trigger = IsContent(Message)
			? ValueOf<TObjectPtr<UKRAvailabilityDependency>>(const_cast<UKRMessage*>(Message), TEXT("mTrigger")).Get()
			: nullptr;
		if (const auto* const Phase = Cast<UKRGamePhaseReachedDependency>(Trigger))
		{
			Announced.Add(Phase->mGamePhase);
		}
		bHasEnd |= Cast<UKRGameCompletedDependency>(Trigger) != nullptr;
	}

	const TArray<UKRGamePhase*> Phases = UKRGamePhase::GetAllGamePhaseAssetsSorted();
	for (const UKRGamePhase* const Phase : Phases)
	{
		// The first phase needs no message. The last one also passes if some message waits for the
		// completed game instead of the phase itself.
		const bool bIsAnnounced = Phase == Phases[0] || Announced.Contains(Phase->mGamePhase) || (Phase == Phases.Last() && bHasEnd);
		if (!bIsAnnounced)
		{
			Faults.Add(Phase->GetName() + TEXT(" begins without a message"));
		}
	}
	// Relies on the sorted order, in which the last phase holds the highest tier, and on there
	// being at least one phase. If that tier is 9, each tier from 1 to 9 needs a milestone; tier 0
	// is not checked.
	for (int32 Tier = 1; Tier <= Phases.Last()->mLastTierOfPhase; ++Tier)
	{
		if (!Tiers.Contains(Tier))
		{
			Faults.Add(FString::Printf(TEXT("tier %d has no milestone"), Tier));
		}
	}
	EXPECT_EQ(Join(Faults), "");
}
