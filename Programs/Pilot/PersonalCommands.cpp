/*
 * Carries out the commands that concern the player himself and what he owns or drives: gear,
 * looks, rules of the game, truck paths, blueprints and memory reels. MakePersonalCommands ties
 * each pattern of words to a function, which FPilot calls as the first step of a line. An empty
 * FObstacle means that the step is done; any other text is the reason why it is not, and FPilot
 * may call the function again until the patience of the command ends. Where the effect may show
 * only later, the function queues a check with Pilot.Then, and the line goes on only when that
 * check is met.
 */
#include "Blueprints/KRBlueprintCategory.h"
#include "Blueprints/KRBlueprintDescriptor.h"
#include "Blueprints/KRBlueprintSubsystem.h"
#include "Character/KRCharacterPlayer.h"
#include "Engine/World.h"
#include "Equipment/KRAmmoType.h"
#include "Equipment/KRJetPack.h"
#include "Equipment/KRWeapon.h"
#include "Player/KREmote.h"
#include "Player/KRPlayerState.h"
#include "PlayerReports.h"
#include "Progression/KRHardDrive.h"
#include "Progression/KRResearchManager.h"
#include "Progression/KRUnlockSubsystem.h"
#include "Settings/KRAdvancedGameSettings.h"
#include "Settings/KRUserSetting.h"
#include "Settings/KRUserSettingApplyType.h"
#include "WheeledVehicles/KRSavedWheeledVehiclePath.h"
#include "WheeledVehicles/KRVehicleSubsystem.h"
#include "WheeledVehicles/KRWheeledVehicle.h"
#include "Windows.h"

namespace
{
	// --- Gear ---

	FObstacle ChooseAmmunition(FPilot& Pilot, const FArguments& Arguments)
	{
		// Cast gives null both for empty hands and for a tool that is no weapon, so the two cases
		// share one answer. That answer goes before the one about the ammunition.
		AKRWeapon* const Weapon = Cast<AKRWeapon>(Pilot.GetCharacter().GetEquipmentInSlot(EEquipmentSlot::ES_ARMS));
		const TSubclassOf<UKRItemDescriptor> Ammunition = FindItemClass(Arguments.Text);
		if (!Weapon || !Ammunition || !Ammunition->IsChildOf<UKRAmmoType>())
		{
			return Weapon ? TEXT("There is no such ammunition.") : TEXT("The player holds no weapon.");
		}
		Weapon->SetDesiredAmmoClass(Ammunition.Get());
		// The setter returns nothing that is used here, so the choice is read back to see whether
		// the weapon has taken it.
		return Unless(Weapon->GetDesiredAmmoClass() == Ammunition, TEXT("The weapon does not take it."));
	}

	FObstacle ChooseFuel(FPilot& Pilot, const FArguments& Arguments)
	{
		AKRJetPack* const Pack = Cast<AKRJetPack>(Pilot.GetCharacter().GetEquipmentInSlot(EEquipmentSlot::ES_BACK));
		if (!Pack)
		{
			return TEXT("The player wears no jet pack.");
		}
		// Players count from 1 and the jet pack from 0, so 'use fuel 2' selects index 1. Reading
		// the index back tells whether the pack has accepted it.
		Pack->SetSelectedFuelType(Arguments.GetCount() - 1);
		return Unless(Pack->GetSelectedFuelType() == Arguments.GetCount() - 1, TEXT("The jet pack has no such kind of fuel."));
	}

	// --- Looks ---

	FObstacle PlayEmote(FPilot& Pilot, const FArguments& Arguments)
	{
		TArray<TSubclassOf<UKREmote>> Emotes;
		// Without the subsystem the list stays empty, and the answer is that the player knows none
		// yet.
		if (const AKRUnlockSubsystem* const Unlocks = AKRUnlockSubsystem::Get(&Pilot.GetWorld()))
		{
			Unlocks->GetUnlockedEmotes(Emotes);
		}
		const auto GetName = [](TSubclassOf<UKREmote> Emote) { return UKREmote::GetEmoteName(Emote).ToString(); };
		const TSubclassOf<UKREmote>* const Found = Emotes.FindByPredicate([&](TSubclassOf<UKREmote> Each) { return GetName(Each) == Arguments.Text; });
		if (Found)
		{
			Pilot.GetCharacter().PlayEmote(*Found);
		}
		// The known emotes are listed only as the reason for a failure. If one was found, it is
		// playing by now and the result is empty.
		return Unless(
			Found, TEXT("The player knows: ") + (Emotes.IsEmpty() ? FString(TEXT("none yet")) : FString::JoinBy(Emotes, TEXT(", "), GetName)) + TEXT("."));
	}

	FObstacle ChangeLook(FPilot& Pilot, const FArguments& Arguments)
	{
		using FLook = TSubclassOf<UKRPlayerCustomizationDesc>;
		const AKRUnlockSubsystem* const Unlocks = AKRUnlockSubsystem::Get(&Pilot.GetWorld());
		TArray<FLook> Owned = Unlocks ? Unlocks->GetAllCustomizationsAvailable() : TArray<FLook>();
		// The first list is not tied to a player, so what is not unlocked for this one is taken
		// out. Unlocks is not touched if it is null, because the list is empty then.
		Owned.RemoveAll([&](FLook Each) { return !Unlocks->IsCustomizationUnlockedForPlayer(Each, &Pilot.GetController()); });
		const auto GetName = [](FLook Each) { return UKRItemDescriptor::GetItemName(Each.Get()).ToString(); };
		const FLook* const Found = Owned.FindByPredicate([&](FLook Each) { return GetName(Each) == Arguments.Text; });
		if (!Found)
		{
			return TEXT("The player has: ") + (Owned.IsEmpty() ? FString(TEXT("nothing yet")) : FString::JoinBy(Owned, TEXT(", "), GetName)) + TEXT(".");
		}
		UClass* const Look = Found->Get();
		AKRPlayerState* const State = Pilot.GetController().GetPlayerState<AKRPlayerState>();
		// The present looks are read first and handed back as a whole, so a new helmet leaves the
		// trinket and the skins as they are.
		FPlayerCustomizationData Looks = State->GetPlayerCustomizationData();
		if (Look->IsChildOf<UKRPlayerHelmetCustomizationDesc>())
		{
			Looks.HelmetCustomizationDesc = Look;
		}
		else if (Look->IsChildOf<UKRPlayerTrinketCustomizationDesc>())
		{
			Looks.TrinketCustomizationDesc = Look;
		}
		else
		{
			// The first skin that fits a tool counts.
			Looks.EquipmentCustomizationDesc.Remove(Look);
			// Removing the skin first avoids a second entry and moves it to the front: choosing C
			// from A, B, C gives C, A, B. The skins of other tools stay in the list behind it.
			Looks.EquipmentCustomizationDesc.Insert(Look, 0);
		}
		State->SetPlayerCustomizationData(Looks);
		return {};
	}

	/** Mixes the player's own colour from the first three numbers, and the second colour of the buildings that he paints with it from the others. */
	FObstacle MixColor(FPilot& Pilot, const FArguments& Arguments)
	{
		// Turns three percentages, starting at the given index, into one colour: 100 50 0 becomes
		// 1.0, 0.5 and 0.0. The array must hold at least First + 3 numbers.
		const auto Read = [&Arguments](int32 First)
		{
			const TArray<double>& Percent = Arguments.Numbers;
			return FLinearColor(float(Percent[First] / 100.0), float(Percent[First + 1] / 100.0), float(Percent[First + 2] / 100.0));
		};
		FFactoryCustomizationColorSlot Colors;
		Colors.PrimaryColor = Read(0);
		// The command has two forms, with three numbers or with six. With three, reading from
		// index 3 would run past the end, so the second colour repeats the first.
		Colors.SecondaryColor = Arguments.Numbers.Num() > 3 ? Read(3) : Colors.PrimaryColor;
		Pilot.GetController().GetPlayerState<AKRPlayerState>()->SetPlayerCustomizationSlotData(Colors);
		return {};
	}

	// --- Rules ---

	FObstacle ListRules(FPilot& Pilot, const FArguments&)
	{
		TArray<UKRUserSettingApplyType*> Rules;
		Pilot.GetWorld().GetSubsystem<UKRAdvancedGameSettings>()->GetAllUserSettings(Rules);
		const auto Describe = [](const UKRUserSettingApplyType* Rule)
		{
			// A rule holds its value as a variant whose type differs from rule to rule, so it is
			// turned into text before printing.
			const FString Value = UKRUserSettingApplyType::VariantAsString(Rule->GetAppliedValue());
			return FString::Printf(TEXT("%s: %s. %s"), *Rule->UserSetting->DisplayName.ToString(), *Value, *Rule->UserSetting->ToolTip.ToString());
		};
		Pilot.Print(FString::JoinBy(Rules, TEXT("\n"), Describe));
		return {};
	}

	/** Changes a rule as the menu of the session does. That also turns creative mode on. */
	FObstacle SetRule(FPilot& Pilot, const FArguments& Arguments)
	{
		UKRAdvancedGameSettings& Settings = *Pilot.GetWorld().GetSubsystem<UKRAdvancedGameSettings>();
		TArray<UKRUserSettingApplyType*> Rules;
		Settings.GetAllUserSettings(Rules);
		UKRUserSettingApplyType* const* const Found = Rules.FindByPredicate(
			[&Arguments](const UKRUserSettingApplyType* Each) { return Each->UserSetting->DisplayName.ToString() == Arguments.Text; });
		FVariant Value;
		// The typed number is converted to the type of the rule's default value, so that 1 can
		// switch on a rule that is either on or off. A number that cannot be converted gets the
		// same answer as an unknown name. Found is tested first, because the conversion reads
		// through it.
		if (!Found || !UKRUserSettingApplyType::ConvertValue(FVariant(Arguments.GetCount()), (*Found)->GetDefaultValue().GetType(), Value))
		{
			return TEXT("There is no such rule; 'rules' lists all.");
		}
		(*Found)->SetValue(Value);
		// This has to follow SetValue, so that the new value is among the changes that are
		// applied.
		Settings.ApplyChanges();
		return {};
	}

	// --- Truck paths ---

	AKRWheeledVehicle* FindDrivenTruck(const FPilot& Pilot) { return Cast<AKRWheeledVehicle>(Pilot.GetCharacter().GetDrivenVehicle()); }

	// Returns the saved path of this name, or null if there is none or no vehicle subsystem. Null
	// entries in the list are passed over before their names are read.
	AKRSavedWheeledVehiclePath* FindPath(const FPilot& Pilot, const FString& Name)
	{
		const AKRVehicleSubsystem* const Vehicles = AKRVehicleSubsystem::Get(&Pilot.GetWorld());
		const auto* const Found = Vehicles
			? Vehicles->GetSavedPaths().FindByPredicate([&Name](const AKRSavedWheeledVehiclePath* Path) { return Path && Path->mPathName == Name; })
			: nullptr;
		return Found ? Found->Get() : nullptr;
	}

	FObstacle SavePath(FPilot& Pilot, const FArguments& Arguments)
	{
		AKRWheeledVehicle* const Truck = FindDrivenTruck(Pilot);
		// The truck is tested first, so CanSavePath is asked only of a vehicle that exists. Being
		// on foot and having an incomplete path give the same answer.
		if (!Truck || !Truck->CanSavePath())
		{
			return TEXT("The player drives no truck with a complete path.");
		}
		Truck->Server_SavePath(Arguments.Text);
		// The request goes to the server, so the path may appear in the list only some frames
		// later. The name is copied, because the arguments belong to the first step, which FPilot
		// removes before this check runs.
		Pilot.Then([&Pilot, Name = Arguments.Text] { return Unless(FindPath(Pilot, Name), NoAnswer); });
		return {};
	}

	FObstacle LoadPath(FPilot& Pilot, const FArguments& Arguments)
	{
		AKRWheeledVehicle* const Truck = FindDrivenTruck(Pilot);
		const AKRSavedWheeledVehiclePath* const Path = FindPath(Pilot, Arguments.Text);
		// A path without a target list counts as no path, since the list is what the truck is
		// given to follow.
		if (!Truck || !Path || !Path->mTargetList)
		{
			return Truck ? TEXT("There is no such path.") : TEXT("The player drives no truck.");
		}
		Truck->Server_LoadPath(Path->mTargetList);
		return {};
	}

	// --- Blueprints and memory reels ---

	FObstacle DeleteBlueprint(FPilot& Pilot, const FArguments& Arguments)
	{
		AKRBlueprintSubsystem* const Blueprints = AKRBlueprintSubsystem::Get(&Pilot.GetWorld());
		UKRBlueprintDescriptor* const Blueprint = Blueprints ? Blueprints->FindBlueprintDescriptor(Arguments.Text) : nullptr;
		if (!Blueprint)
		{
			return TEXT("There is no such blueprint.");
		}
		Blueprints->DeleteBlueprintDescriptor(Blueprint);
		// The blueprint is looked up by name again instead of through its pointer, which may no
		// longer be valid after the deletion.
		Pilot.Then([Blueprints, Name = Arguments.Text] { return Unless(!Blueprints->FindBlueprintDescriptor(Name), NoAnswer); });
		return {};
	}

	/** Changes what all players read of a blueprint in the build menu. */
	FObstacle DescribeBlueprint(FPilot& Pilot, const FArguments& Arguments)
	{
		FString Name, Description;
		// Split cuts at the first separator, so 'Smelter: fast: 30 a minute' gives the name
		// 'Smelter' and the description 'fast: 30 a minute'. Without a separator, both strings
		// stay empty.
		Arguments.Text.Split(TEXT(": "), &Name, &Description);
		const AKRBlueprintSubsystem* const Blueprints = AKRBlueprintSubsystem::Get(&Pilot.GetWorld());
		UKRBlueprintDescriptor* const Blueprint = Blueprints ? Blueprints->FindBlueprintDescriptor(Name) : nullptr;
		if (!Blueprint)
		{
			return TEXT("There is no such blueprint. Write its name, a colon and the description.");
		}
		// Starting from the present record keeps the other data of the blueprint, as UpdateData
		// receives a whole record.
		FBlueprintRecord Record = Blueprint->GetDescriptorAsRecord();
		Record.BlueprintDescription = Description;
		Blueprint->UpdateData(Record);
		return {};
	}

	/** Lists a blueprint in a category of the build menu, which is added if there is none of this name. */
	FObstacle SortBlueprint(FPilot& Pilot, const FArguments& Arguments)
	{
		FString CategoryName, Name;
		// The cut is at the first space, so a category is a single word while a blueprint may have
		// several: 'Power Coal Plant' lists 'Coal Plant' under 'Power'.
		Arguments.Text.Split(TEXT(" "), &CategoryName, &Name);
		AKRBlueprintSubsystem* const Blueprints = AKRBlueprintSubsystem::Get(&Pilot.GetWorld());
		UKRBlueprintDescriptor* const Blueprint = Blueprints ? Blueprints->FindBlueprintDescriptor(Name) : nullptr;
		if (!Blueprint)
		{
			return TEXT("There is no such blueprint.");
		}
		TArray<UKRBlueprintCategory*> Categories;
		Blueprints->GetAllBlueprintCategories(Categories);
		UKRBlueprintCategory* const* const Found = Categories.FindByPredicate(
			[&CategoryName](const UKRBlueprintCategory* Each) { return Each->GetCategoryNameFromInstanceAsString() == CategoryName; });
		UKRBlueprintCategory* const Category = Found ? *Found : Blueprints->CreateBlueprintCategory(FText::FromString(CategoryName), INDEX_NONE, 0.f);
		// Blueprints are held by subcategories and not by the category itself. An empty category
		// therefore gets one of the same name, so that index 0 exists below.
		if (Category->GetSubCategories().IsEmpty())
		{
			FBlueprintSubCategoryRecord Record;
			Record.SubCategoryName = CategoryName;
			Category->AddSubCategory(Blueprints->CreateBlueprintSubCategory(Record));
		}
		// The blueprint leaves its old place before it enters the new one; otherwise it could be
		// listed twice.
		Blueprints->RemoveBlueprintDescriptorFromSubCategory(Blueprint);
		Category->GetSubCategories()[0]->AddBlueprintDescriptor(Blueprint);
		// The list was read before a category could be added, so it is read again before it is
		// handed back.
		Blueprints->GetAllBlueprintCategories(Categories);
		Blueprints->SetBlueprintCategories(Categories);
		return {};
	}

	FObstacle RerollReel(FPilot& Pilot, const FArguments&)
	{
		AKRResearchManager* const Research = AKRResearchManager::Get(&Pilot.GetWorld());
		TArray<UKRHardDrive*> HardDrives;
		if (Research)
		{
			Research->GetUnclaimedHardDrives(HardDrives);
		}
		// Only a reel that still has a reroll and can use it now counts, and the first such reel
		// is taken. Without a research manager there are no reels to search.
		UKRHardDrive* const* const Found = HardDrives.FindByPredicate([](const UKRHardDrive* Each) { return Each->HasReroll() && Each->CanReroll(); });
		if (!Found)
		{
			return TEXT("No memory reel can offer anything else.");
		}
		(*Found)->Reroll(&Pilot.GetController());
		// The weak pointer lets the check notice that the reel is gone, which also counts as done.
		// Otherwise it waits until the reroll has been used up.
		Pilot.Then([Reel = TWeakObjectPtr<UKRHardDrive>(*Found)] { return Unless(!Reel.IsValid() || !Reel->HasReroll(), NoAnswer); });
		return {};
	}
}

TArray<FCommand> MakePersonalCommands()
{
	// Each row gives the pattern, the help text, the function and its patience; a row without the
	// last takes the default of FCommand. Words in capitals stand for what the player types. Both
	// forms of 'mix' share one function, which tells them apart by the count of numbers.
	return {
		{ TEXT("use ammunition ITEM"), TEXT("chooses what the weapon in his hands is loaded with next"), &ChooseAmmunition, NoPatience },
		{ TEXT("use fuel N"), TEXT("chooses one of the kinds of fuel of the jet pack that he wears, counted from 1"), &ChooseFuel, NoPatience },
		{ TEXT("emote NAME"), TEXT("plays an emote"), &PlayEmote, NoPatience },
		{ TEXT("wear LOOK"), TEXT("chooses a helmet, a trinket or a skin for his tools"), &ChangeLook, NoPatience },
		{ TEXT("rules"), TEXT("lists the rules of the game, and those that hold for him alone, such as free building"), &ListRules },
		{ TEXT("set rule N NAME"), TEXT("changes one of the rules, which turns creative mode on; 1 is on and 0 is off"), &SetRule, NoPatience },
		{ TEXT("save path NAME"), TEXT("keeps the path of the truck that he drives"), &SavePath },
		{ TEXT("load path NAME"), TEXT("lets the truck that he drives follow a path that was kept"), &LoadPath, NoPatience },
		{ TEXT("mix N N N"), TEXT("mixes his own colour, in percent of red, green and blue; 'choose Custom' paints with it"), &MixColor, NoPatience },
		{ TEXT("mix N N N with N N N"), TEXT("mixes his own two colours, each in percent of red, green and blue"), &MixColor, NoPatience },
		{ TEXT("describe blueprint NAME: TEXT"), TEXT("changes the description of a blueprint"), &DescribeBlueprint, NoPatience },
		{ TEXT("sort blueprint CATEGORY NAME"), TEXT("lists a blueprint in another category of the build menu"), &SortBlueprint, NoPatience },
		{ TEXT("delete blueprint NAME"), TEXT("deletes a blueprint for all players"), &DeleteBlueprint, NoPatience },
		{ TEXT("reroll reel"), TEXT("lets a memory reel that was read offer something else"), &RerollReel, NoPatience },
	};
}
