#include "Blueprints/KRBlueprintDescriptor.h"
#include "Blueprints/KRBlueprintSubsystem.h"
#include "Character/KRCharacterPlayer.h"
#include "Equipment/KRAmmoType.h"
#include "Equipment/KRJetPack.h"
#include "Equipment/KRWeapon.h"
#include "Player/KREmote.h"
#include "Player/KRPlayerState.h"
#include "PlayerReports.h"
#include "Progression/KRHardDrive.h"
#include "Progression/KRResearchManager.h"
#include "Progression/KRUnlockSubsystem.h"
#include "WheeledVehicles/KRSavedWheeledVehiclePath.h"
#include "WheeledVehicles/KRVehicleSubsystem.h"
#include "WheeledVehicles/KRWheeledVehicle.h"
#include "Windows.h"

namespace
{
	// --- Gear ---

	FObstacle ChooseAmmunition(FPilot& Pilot, const FArguments& Arguments)
	{
		AKRWeapon* const Weapon = Cast<AKRWeapon>(Pilot.GetCharacter().GetEquipmentInSlot(EEquipmentSlot::ES_ARMS));
		const TSubclassOf<UKRItemDescriptor> Ammunition = FindItemClass(Arguments.Text);
		if (!Weapon || !Ammunition || !Ammunition->IsChildOf<UKRAmmoType>())
		{
			return Weapon ? TEXT("There is no such ammunition.") : TEXT("The player holds no weapon.");
		}
		Weapon->SetDesiredAmmoClass(Ammunition.Get());
		return Unless(Weapon->GetDesiredAmmoClass() == Ammunition, TEXT("The weapon does not take it."));
	}

	FObstacle ChooseFuel(FPilot& Pilot, const FArguments& Arguments)
	{
		AKRJetPack* const Pack = Cast<AKRJetPack>(Pilot.GetCharacter().GetEquipmentInSlot(EEquipmentSlot::ES_BACK));
		if (!Pack)
		{
			return TEXT("The player wears no jet pack.");
		}
		Pack->SetSelectedFuelType(Arguments.GetCount() - 1);
		return Unless(Pack->GetSelectedFuelType() == Arguments.GetCount() - 1, TEXT("The jet pack has no such kind of fuel."));
	}

	// --- Looks ---

	FObstacle PlayEmote(FPilot& Pilot, const FArguments& Arguments)
	{
		TArray<TSubclassOf<UKREmote>> Emotes;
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
		return Unless(Found, TEXT("The player knows: ") + FString::JoinBy(Emotes, TEXT(", "), GetName));
	}

	FObstacle ChangeLook(FPilot& Pilot, const FArguments& Arguments)
	{
		const TSubclassOf<UKRItemDescriptor> Look = FindItemClass(Arguments.Text);
		const AKRUnlockSubsystem* const Unlocks = AKRUnlockSubsystem::Get(&Pilot.GetWorld());
		if (!Look || !Look->IsChildOf<UKRPlayerCustomizationDesc>() || !Unlocks
			|| !Unlocks->IsCustomizationUnlockedForPlayer(Look.Get(), &Pilot.GetController()))
		{
			return TEXT("The player has no such thing for his looks.");
		}
		AKRPlayerState* const State = Pilot.GetController().GetPlayerState<AKRPlayerState>();
		FPlayerCustomizationData Looks = State->GetPlayerCustomizationData();
		if (Look->IsChildOf<UKRPlayerHelmetCustomizationDesc>())
		{
			Looks.HelmetCustomizationDesc = Look.Get();
		}
		else if (Look->IsChildOf<UKRPlayerTrinketCustomizationDesc>())
		{
			Looks.TrinketCustomizationDesc = Look.Get();
		}
		else
		{
			Looks.EquipmentCustomizationDesc = { Look.Get() };
		}
		State->SetPlayerCustomizationData(Looks);
		return {};
	}

	// --- Truck paths ---

	AKRWheeledVehicle* FindDrivenTruck(const FPilot& Pilot) { return Cast<AKRWheeledVehicle>(Pilot.GetCharacter().GetDrivenVehicle()); }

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
		if (!Truck || !Truck->CanSavePath())
		{
			return TEXT("The player drives no truck with a complete path.");
		}
		Truck->Server_SavePath(Arguments.Text);
		Pilot.Then([&Pilot, Name = Arguments.Text] { return Unless(FindPath(Pilot, Name), NoAnswer); });
		return {};
	}

	FObstacle LoadPath(FPilot& Pilot, const FArguments& Arguments)
	{
		AKRWheeledVehicle* const Truck = FindDrivenTruck(Pilot);
		const AKRSavedWheeledVehiclePath* const Path = FindPath(Pilot, Arguments.Text);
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
		Pilot.Then([Blueprints, Name = Arguments.Text] { return Unless(!Blueprints->FindBlueprintDescriptor(Name), NoAnswer); });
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
		UKRHardDrive* const* const Found = HardDrives.FindByPredicate([](const UKRHardDrive* Each) { return Each->HasReroll() && Each->CanReroll(); });
		if (!Found)
		{
			return TEXT("No memory reel can offer anything else.");
		}
		(*Found)->Reroll(&Pilot.GetController());
		Pilot.Then([Reel = TWeakObjectPtr<UKRHardDrive>(*Found)] { return Unless(!Reel.IsValid() || !Reel->HasReroll(), NoAnswer); });
		return {};
	}
}

TArray<FCommand> MakePersonalCommands()
{
	return {
		{ TEXT("use ammunition ITEM"), TEXT("chooses what the weapon in his hands is loaded with next"), &ChooseAmmunition, NoPatience },
		{ TEXT("use fuel N"), TEXT("chooses one of the kinds of fuel of the jet pack that he wears, counted from 1"), &ChooseFuel, NoPatience },
		{ TEXT("emote NAME"), TEXT("plays an emote"), &PlayEmote, NoPatience },
		{ TEXT("wear LOOK"), TEXT("chooses a helmet, a trinket or a skin for his tools"), &ChangeLook, NoPatience },
		{ TEXT("save path NAME"), TEXT("keeps the path of the truck that he drives"), &SavePath },
		{ TEXT("load path NAME"), TEXT("lets the truck that he drives follow a path that was kept"), &LoadPath, NoPatience },
		{ TEXT("delete blueprint NAME"), TEXT("deletes a blueprint for all players"), &DeleteBlueprint, NoPatience },
		{ TEXT("reroll reel"), TEXT("lets a memory reel that was read offer something else"), &RerollReel, NoPatience },
	};
}
