/*
 * Compares the functions that reflection finds in the loaded classes with the plain source text of
 * their possible callers. The first test looks for functions that change a setting and wants each
 * of them either called in that text or excepted in a table. The second looks for the calls from
 * server to client, wants each of them in a table, and also checks that the entries of its two
 * tables still fit the code. Both read the sources from the project folder at run time, so they
 * need the source tree as well as the program.
 */
#include "Algo/AnyOf.h"
#include "Buildables/KRBuildable.h"
#include "Containers/StringConv.h"
#include "Equipment/KREquipment.h"
#include "HAL/FileManager.h"
#include "KRSubsystem.h"
#include "Misc/FileHelper.h"
#include "Misc/Paths.h"
#include "UObject/UObjectIterator.h"
#include "UObject/UnrealType.h"

#include <gtest/gtest.h>

// Finds what the windows of a content game could let a player change, while the sample game has no way to it, and what a server tells a client that does not
// reach the player.

namespace
{
	/** Functions that no window of a player is for, with the reason. A name that ends in "::" stands for all functions of a class. */
	const TMap<FString, const TCHAR*> NotForPlayers = {
		{ TEXT("KRActorRepresentationManager::"), TEXT("The things of the world report themselves to the map.") },
		{ TEXT("KRCreatureSubsystem::"), TEXT("Cheats and the rules of the session change creatures.") },
		{ TEXT("KRPhotoModeManager::"), TEXT("Photo mode has no use without a picture.") },
		{ TEXT("KRRadioactivitySubsystem::"), TEXT("Buildings and items report what they emit.") },
		{ TEXT("KRResearchManager::"), TEXT("Cheats switch research off.") },
		{ TEXT("KRResourceSinkSubsystem::"), TEXT("The sinks themselves, and cheats, add coupons.") },
		{ TEXT("KRTutorialIntroManager::"), TEXT("The tutorial goes on by what the players do.") },
		{ TEXT("KRTimeOfDaySubsystem::"), TEXT("The clock belongs to the operator.") },
		{ TEXT("KRWorldEventSubsystem::"), TEXT("World events belong to the operator.") },
		{ TEXT("KRGamePhaseManager::SetGameIsCompleted"), TEXT("The last shipment completes the game.") },
		{ TEXT("KRVehicleSubsystem::RemoveTargetPoint"), TEXT("A path removes its own points.") },
		{ TEXT("KRBlueprintSubsystem::SetActiveBlueprintHologramDescriptor"), TEXT("The build gun calls it when a player chooses a blueprint.") },
		{ TEXT("KRBuildableRadarTower::SetRepresentationText"), TEXT("On the map of the sample game, all watch spires have the name of their kind.") },
		{ TEXT("KRBuildableSubsystem::SetTimelapseBucketHidden"), TEXT("It only shows buildings.") },
		{ TEXT("KRBuildable::SetBuildableHiddenInGame"), TEXT("It only shows buildings.") },
		{ TEXT("KRBuildableAutomatedWorkBench::SetManufacturingSpeed"), TEXT("The class of the bench decides how fast it is.") },
		{ TEXT("KRBuildableJumppad::SetLaunchAngle"), TEXT("The hologram sets it, and clients would not hear of a later change.") },
		{ TEXT("KRBuildableJumppad::SetTrajectoryVisibility"), TEXT("It only shows the arc.") },
		{ TEXT("KRBuildablePipelinePump::SetMaxHeadLift"), TEXT("The class of the pump decides how high it lifts.") },
		{ TEXT("KRBuildablePixelSign::SetPixelColor"), TEXT("The paint of the build gun colours the pixel that it hits.") },
		{ TEXT("KRBuildableRailroadStation::ClearRuleSetTimeRequirement"), TEXT("It belongs to the docking of a train.") },
		{ TEXT("KRBuildableSplitterSmart::AddSortRule"), TEXT("A window sends all rules of a sorter at once.") },
		{ TEXT("KRBuildableSplitterSmart::SetSortRuleAt"), TEXT("A window sends all rules of a sorter at once.") },
		{ TEXT("KRBuildableSplitterSmart::RemoveSortRuleAt"), TEXT("A window sends all rules of a sorter at once.") },
		{ TEXT("KREquipment::SetSelectedConsumableType"), TEXT("Each kind of equipment with a choice has a function of its own.") },
		{ TEXT("KREquipment::AddFirstPersonComponentAndMaterialsEntry"), TEXT("It only shows the equipment.") },
		{ TEXT("KREquipmentZipline::SetWantsToGrab"), TEXT("A key does it.") },
		{ TEXT("KRGolfCartDispenser::SetMaterial"), TEXT("It only shows the preview.") },
		{ TEXT("KRBuildGun::"), TEXT("The keys, the build menu and the hotbar lead to the states of the build gun.") },
		{ TEXT("KRResourceScanner::SetPressingScan"), TEXT("A key does it.") },
		{ TEXT("KRObjectScanner::SetScannableDescriptor"), TEXT("The keys of the scanner go through what it finds.") },
	};

	/** The calls with which the server tells a client something, and what shows it to the player: code of the sample game or of the client. */
	const TMap<FString, const TCHAR*> ShownBy = {
		{ TEXT("KRAdminInterface::Client_DeleteSaveFilesCompleted"), TEXT("It could not be deleted.") },
		{ TEXT("KRAdminInterface::Client_OnEnumerateSaveGamesCompleted"), TEXT("EnumerateSaveGames") },
		{ TEXT("KRAdminInterface::Client_OnSaveGameCompleted"), TEXT("The world is saved as") },
		{ TEXT("KRBlueprintRemoteCallObject::Client_RespondFileDataResponse"), TEXT("FindBlueprintDescriptor") },
		{ TEXT("KRBlueprintRemoteCallObject::Client_RespondFinalFileDataResponse"), TEXT("FindBlueprintDescriptor") },
		{ TEXT("KRCharacterPlayer::Client_SetupHUD"), TEXT("UPlayerPanel::NativeConstruct") },
		{ TEXT("KRGameStateRemoteCallObject::Client_SendRestartTimeNotification"), TEXT("mOnRestartTimeNotification") },
		{ TEXT("KRGolfCartDispenser::Client_OnFailedPlacement"), TEXT("TellFailedPlacement") },
		{ TEXT("KRLightweightBuildableRepProxy::Client_SendConstructionBundle"), TEXT("CountAllBuildings") },
		{ TEXT("KRPlayerController::Client_OnMapMarkerAdded"), TEXT("GetMapMarkerSlots") },
		{ TEXT("KRPlayerController::Client_OnMapMarkerRemoved"), TEXT("GetMapMarkerSlots") },
		{ TEXT("KRPlayerController::Client_OnMarkerHighlighted"), TEXT("IsHighlighted") },
		{ TEXT("KRPlayerController::Client_OnRepresentationHighlighted"), TEXT("IsHighlighted") },
		{ TEXT("KRPlayerController::Client_SendChatMessage"), TEXT("GetReceivedChatMessages") },
		{ TEXT("KRPlayerController::Client_TransferFogOfWarData"), TEXT("GetFogOfWarRawData") },
		{ TEXT("KRPlayerController::Client_TransferMapMarkerData"), TEXT("GetMapMarkerSlots") },
		{ TEXT("KRPlayerController::Client_WaitForLevelStreaming"), TEXT("OnFinishRespawn") },
		{ TEXT("KRRecipeRCO::Client_RespondAllRecipeUpdate"), TEXT("GetAvailableRecipes") },
		{ TEXT("KRRecipeRCO::Client_RespondAvailableRecipeUpdate"), TEXT("GetAvailableRecipes") },
		{ TEXT("KRStorySubsystemRemoteCallObject::Client_ForwardMessagesToGameUI"), TEXT("GetActiveAudioMessage") },
		{ TEXT("WindowCalls::Client_RefuseUse"), TEXT("OnUseRefused") },
	};

	/** The other calls, with the reason why nothing shows them. */
	const TMap<FString, const TCHAR*> NotShown = {
		{ TEXT("Character::"), TEXT("They correct his movement.") },
		{ TEXT("Controller::"), TEXT("They turn his view.") },
		{ TEXT("PlayerController::"),
			TEXT("They take him from world to world. Their texts come with the log, whose warnings and answers the terminal shows.") },
		{ TEXT("KRBlueprintRemoteCallObject::Client_RespondFileFailure"), TEXT("The client asks again, or takes the blueprint off its list.") },
		{ TEXT("KRBoomBoxRemoteCallObject::"), TEXT("They are only music.") },
		{ TEXT("KRBuildGunStateBuild::Client_OnBlueprintConstructed"), TEXT("The sample game has no window for the shopping list.") },
		{ TEXT("KRBuildGunStateBuild::Client_OnBuildableConstructed"), TEXT("The building itself appears.") },
		{ TEXT("KRBuildGunStateBuild::Client_OnBuildableFailedConstruction"), TEXT("The preview that stands for the building disappears.") },
		{ TEXT("KRBuildGunStateBuild::Client_OnRecipeBuilt"), TEXT("The sample game has no window for the shopping list.") },
		{ TEXT("KRBuildGunStateDismantle::Client_NotifyActorsFailedDismantle"), TEXT("The buildings stay, and can be chosen again.") },
		{ TEXT("KRCharacterPlayer::Client_OnPerceivingCreatureStateChange"), TEXT("The creatures themselves show what they are up to.") },
		{ TEXT("KRCharacterPlayer::Client_RemoveHUD"), TEXT("It removes the panel of a body that he leaves.") },
		{ TEXT("KRCharacterPlayer::Client_ReviveEnded"), TEXT("The sample game has no bar for the seconds that a revival takes.") },
		{ TEXT("KRCharacterPlayer::Client_ReviveStarted"), TEXT("The sample game has no bar for the seconds that a revival takes.") },
		{ TEXT("KRCharacterPlayer::Client_Revived"), TEXT("He gets up.") },
		{ TEXT("KRConveyorChainRemoteCallObject::"), TEXT("The belts carry the items that they bring.") },
		{ TEXT("KRGameStateRemoteCallObject::Client_SendAutoSaveFinishedNotification"), TEXT("A save does not interrupt the players.") },
		{ TEXT("KRGameStateRemoteCallObject::Client_SendAutoSaveTimeNotification"), TEXT("A save does not interrupt the players.") },
		{ TEXT("KRHologram::Client_PlaySnapSound"), TEXT("It is only a sound.") },
		{ TEXT("KRHotbarShortcut::Client_ResetShortcutJustBound"), TEXT("It only ends the mark of a new shortcut.") },
		{ TEXT("KRMapRemoteCallObject::"), TEXT("They keep the numbers of markers alike at both ends.") },
		{ TEXT("KRParachute::Client_NotifyDeployFailed"), TEXT("It closes the parachute again.") },
		{ TEXT("KRPlayerController::ClientPlayCameraAnimationSequence"), TEXT("It only moves the camera.") },
		{ TEXT("KRPlayerController::Client_NotifyHitFeedback"), TEXT("The sample game marks no hits at the crosshair.") },
		{ TEXT("KRPlayerControllerBase::Client_UpdateCappedBandwidth"), TEXT("It only limits the connection.") },
		{ TEXT("KRPlayerHotbar::Client_NotifyShortcutUnbound"), TEXT("The hotbar shows that the slot is empty.") },
		{ TEXT("KRPlayerState::Client_OnBlueprintRemoved"), TEXT("The sample game has no window for the shopping list.") },
		{ TEXT("KRPlayerState::Client_OnRecipeConstructed"), TEXT("The sample game has no window for the shopping list.") },
		{ TEXT("KRPlayerState::Client_UpdatePublicTodoList"), TEXT("The sample game has no window for the to-do list.") },
		{ TEXT("KRResourceMiner::"), TEXT("His tool begins to mine, or stops.") },
		{ TEXT("KRShardClipboardRCO::Client_ReceiveValues"), TEXT("The next machine takes them over when he pastes them.") },
		{ TEXT("KRSignDataRemoteCallObject::Client_RequestSignDataResponse"), TEXT("The sign itself shows it.") },
	};

	/** Returns all that the server calls of the sample game and the commands of the client are made of. */
	FString ReadCallers()
	{
		FString All;
		for (const TCHAR* const Folder : { TEXT("Source/SampleContent/Private/"), TEXT("Programs/Pilot/") })
		{
			TArray<FString> Names;
			// The search stays in the folder itself and returns bare file names. Files in deeper
			// folders are therefore not read, and the folder has to be put in front again for
			// loading.
			IFileManager::Get().FindFiles(Names, *(FPaths::ProjectDir() + Folder), TEXT("cpp"));
			// An empty list most likely means that a folder has moved. Without this check, the
			// tests would blame the functions that seem to have lost their callers.
			EXPECT_FALSE(Names.IsEmpty());
			for (const FString& Name : Names)
			{
				FString Text;
				EXPECT_TRUE(FFileHelper::LoadFileToString(Text, *(FPaths::ProjectDir() + Folder + Name)));
				// The files become one long text that is only searched, never parsed, so the tests
				// find a name wherever it is written, also in a comment or a string.
				All += Text;
			}
		}
		return All;
	}

	/** Returns whether the function lets content give a building, a piece of equipment or a subsystem a new value. */
	bool ChangesASetting(const UFunction& Function)
	{
		const FString Name = Function.GetName();
		// Only the beginning of the name counts, with its case. SetLaunchAngle passes by "Set",
		// while a name like ResetAngle does not, although it contains the same letters.
		const auto BeginsName = [&Name](const TCHAR* Verb) { return Name.StartsWith(Verb, ESearchCase::CaseSensitive); };
		const TCHAR* const Verbs[] = { TEXT("Set"), TEXT("Add"), TEXT("Remove"), TEXT("Clear"), TEXT("Create"), TEXT("Sort"), TEXT("FlushPipe") };
		// Content must be able to call the function, and it must act on an object and may change
		// it. This leaves out pure, const and static functions. Functions that are sent over the
		// network are left out as well, so a server call is not asked for another call that leads
		// to it.
		return Function.HasAnyFunctionFlags(FUNC_BlueprintCallable) && !Function.HasAnyFunctionFlags(FUNC_BlueprintPure | FUNC_Const | FUNC_Static | FUNC_Net)
			&& Algo::AnyOf(Verbs, BeginsName);
	}
}

// Gathers all functions without a caller before it fails, so that one run shows the whole list. A
// new setter needs either a call in the sources that ReadCallers reads or an entry with a reason
// in NotForPlayers.
TEST(WindowFunctions, APlayerReachesEachSettingOfABuildingOfEquipmentAndOfASubsystem)
{
	const FString Callers = ReadCallers();
	TArray<FString> Unreached;
	for (const UClass* const Class : TObjectRange<UClass>())
	{
		const bool bHasWindows = Class->IsChildOf<AKRBuildable>() || Class->IsChildOf<AKREquipment>() || Class->IsChildOf<AKRSubsystem>();
		// Classes written in C++ have a path that begins with /Script/ and their module, while
		// Blueprint classes have the path of their asset. The dot at the end keeps out a module
		// whose name only begins in the same way.
		if (!bHasWindows || !Class->GetPathName().StartsWith(TEXT("/Script/Tessellaris.")))
		{
			continue;
		}
		// Without the flag for base classes, the range holds only what the class declares itself.
		// A setter of KRBuildable is thus judged once, under that name. With inherited functions,
		// it would turn up again under each derived class, where the entries of the table would
		// not match.
		for (const UFunction* const Function : TFieldRange<UFunction>(Class, EFieldIterationFlags::None))
		{
			// Reflection gives class names without their C++ prefix, so AKRBuildableJumppad
			// appears as KRBuildableJumppad. The keys of the tables have to be written in that
			// form.
			const FString Name = Class->GetName() + TEXT("::") + Function->GetName();
			// An entry fits either one function or a whole class. For KRBuildGun, any function is
			// excepted by "KRBuildGun::", but only if KRBuildGun itself declares it, because
			// derived classes have a key of their own.
			const bool bIsExcepted = NotForPlayers.Contains(Name) || NotForPlayers.Contains(Class->GetName() + TEXT("::"));
			// The signs around the name make this a search for a call through a pointer, such as
			// "->SetLaunchAngle(". The bracket keeps a longer name from matching. A call through a
			// reference, with a dot, or with a space before the bracket does not count.
			const bool bIsReached = Callers.Contains(TEXT(">") + Function->GetName() + TEXT("("), ESearchCase::CaseSensitive);
			if (ChangesASetting(*Function) && !bIsExcepted && !bIsReached)
			{
				Unreached.Add(Name);
			}
		}
	}
	EXPECT_TRUE(Unreached.IsEmpty()) << "No server call of the sample game and no command calls these:\n"
									 << TCHAR_TO_UTF8(*FString::Join(Unreached, TEXT("\n")));
}

// Checks in both directions: each call to a client must have an entry, and each entry must belong
// to a call that exists. So a new call has to be explained, and a renamed or removed one has to
// leave its table.
TEST(WindowFunctions, APlayerIsShownWhatTheServerTellsHisClient)
{
	const FString Callers = ReadCallers();
	TSet<FString> Told;
	for (const UFunction* const Function : TObjectRange<UFunction>())
	{
		// The path takes in all C++ modules, those of the engine too, which is why the tables also
		// have entries such as "Character::". Calls declared in Blueprints are left out.
		if (!Function->HasAnyFunctionFlags(FUNC_NetClient) || !Function->GetPathName().StartsWith(TEXT("/Script/")))
		{
			continue;
		}
		const FString Class = Function->GetOwnerClass()->GetName() + TEXT("::");
		const FString Name = Class + Function->GetName();
		// Keeps the key of the class beside that of the function, because NotShown uses both
		// forms. Client_ReviveStarted, for example, adds "KRCharacterPlayer::" and
		// "KRCharacterPlayer::Client_ReviveStarted".
		Told.Append({ Class, Name });
		// ShownBy is asked for the full name only, since each call there has its own proof. A
		// whole class can be excused only in NotShown. The expectation does not stop the test, so
		// all calls without an entry are reported in one run.
		EXPECT_TRUE(ShownBy.Contains(Name) || NotShown.Contains(Name) || NotShown.Contains(Class))
			<< TCHAR_TO_UTF8(*Name) << " tells a client something. What shows it to the player, or why does nothing?";
	}
	for (const auto& [Name, Code] : ShownBy)
	{
		// The entry must name an existing call, and its text must occur in the sources with the
		// same case. That text may be the name of a function or a piece of what the player reads,
		// so rewording such a message means changing the entry too.
		EXPECT_TRUE(Told.Contains(Name) && Callers.Contains(Code, ESearchCase::CaseSensitive)) << TCHAR_TO_UTF8(*Name);
	}
	for (const auto& [Name, Reason] : NotShown)
	{
		// Here there is no text to look for, so the check is only that the function or class still
		// has a call to a client. An entry for a class that is not loaded fails as well.
		EXPECT_TRUE(Told.Contains(Name)) << TCHAR_TO_UTF8(*Name);
	}
}
