/*
 * Registers the game's native gameplay tags with the engine's tag manager and keeps the returned
 * handles in two static structs, Input and OnboardingStep, so that other code can use a tag
 * without looking up its name. InitializeNativeTags is the way in: it lets only the first call
 * through, passes the manager to AddInputTags and then closes registration. AddInputTags registers
 * some tags itself and calls a helper per group, ending with the onboarding steps. The helpers
 * share one pattern: AddTag registers a dotted name, and its result goes into the field of the
 * matching name. Before that run the fields hold empty, invalid tags.
 */
#include "KRGameplayTags.h"

#include "GameplayTagsManager.h"

// Storage for the static member. Its fields are empty until AddInputTags and its helpers assign
// them, and a copy taken earlier stays empty, since tags are plain values.
FKRGameplayTags::FInputTags FKRGameplayTags::Input;
// Filled by AddOnboardingStepTags, which is reached through AddInputTags and not from
// InitializeNativeTags directly.
FKRGameplayTags::FOnboardingStepTags FKRGameplayTags::OnboardingStep;

namespace
{
	// Name is the full dotted path, and its dots build the hierarchy: "Input.Equipment.Cycle" also
	// brings the parents "Input" and "Input.Equipment" into being, so a test against a parent
	// matches the child. Assets and config refer to a tag by this name, so renaming one cuts them
	// off unless a tag redirect is added.
	FGameplayTag AddTag( UGameplayTagsManager& Manager, const TCHAR* Name, const TCHAR* Comment )
	{
		// The prefix has to be an FString because two raw character pointers cannot be added.
		// "Pause input." becomes "(Native) Pause input.", and an empty Comment leaves only the
		// prefix.
		return Manager.AddNativeGameplayTag( FName( Name ), FString( TEXT( "(Native) " ) ) + Comment );
	}
}

// Has to run before other code reads the fields of Input or OnboardingStep. Later calls return at
// once and leave the handles as they are.
void FKRGameplayTags::InitializeNativeTags()
{
	static bool IsInitialized = false;
	if( IsInitialized )
	{
		return;
	}
	// Set before the work starts, so a nested call made during registration returns instead of
	// adding the tags twice.
	IsInitialized = true;

	UGameplayTagsManager& Manager = UGameplayTagsManager::Get();
	AddInputTags( Manager );
	// Closes the window for native tags. The manager refuses a native tag added after this and
	// returns an empty one, so new groups must be registered from within AddInputTags, above this
	// line.
	Manager.DoneAddingNativeTags();
}

// Root of the registration: a helper that is not called from here leaves its fields empty, and the
// compiler does not notice. The order of the groups is free, because the manager creates missing
// parents as it goes.
void FKRGameplayTags::AddInputTags( UGameplayTagsManager& Manager )
{
	Input.Pause = AddTag( Manager, TEXT( "Input.Pause" ), TEXT( "Pause input." ) );
	// A direct child of Input and no parent of the tags from AddCheatTags, which sit under
	// "Input.Cheats". Matching compares whole name parts, so a test for one branch never catches
	// the other.
	Input.CheatMenu = AddTag( Manager, TEXT( "Input.CheatMenu" ), TEXT( "Cheat Menu input." ) );
	Input.DebugMenu = AddTag( Manager, TEXT( "Input.DebugMenu" ), TEXT( "Debug Menu." ) );

	AddInputPhotoModeTags( Manager );
	AddCheatTags( Manager );
	AddInputPlayerMovementTags( Manager );
	AddInputPlayerActionTags( Manager );

	// Field names use an underscore where the tag has a dot: GamepadMenu_CancelMenu stands for
	// "Input.GamepadMenu.CancelMenu". The pairing is kept by hand, so a mistyped string still
	// compiles and registers a different tag.
	Input.GamepadMenu_CancelMenu = AddTag( Manager, TEXT( "Input.GamepadMenu.CancelMenu" ), TEXT( "Cancel Menu." ) );
	// Equipment tags that belong to no particular item are added here. Those of single items come
	// from the helpers below and sit one level deeper, as in "Input.Equipment.BoomBox.PutDown".
	Input.Equipment_Cycle = AddTag( Manager, TEXT( "Input.Equipment.Cycle" ), TEXT( "Equipment Cycle input." ) );
	// A sibling of "Input.Equipment.Cycle", not a child: a test for Cycle does not match
	// CycleNext. Both carry the same descriptive text, so only the name tells them apart.
	Input.Equipment_CycleNext = AddTag( Manager, TEXT( "Input.Equipment.CycleNext" ), TEXT( "Equipment Cycle input." ) );
	Input.Equipment_Holster = AddTag( Manager, TEXT( "Input.Equipment.Holster" ), TEXT( "Equipment Holster input." ) );
	Input.Equipment_Reload = AddTag( Manager, TEXT( "Input.Equipment.Reload" ), TEXT( "Equipment Reload input." ) );

	AddInputBuildGunTags( Manager );
	AddInputObjectScannerTags( Manager );
	AddInputResourceScannerTags( Manager );
	AddInputBoomBoxTags( Manager );
	AddInputVehicleTags( Manager );
	AddInputUITags( Manager );
	// These tags have a root of their own, "OnboardingStep", so a test for "Input" does not match
	// them although they are registered from here.
	AddOnboardingStepTags( Manager );
}

// Tags under "Input.PhotoMode". The tag "Input.PlayerActions.TogglePhotoMode" comes from
// AddInputPlayerActionTags, so a test for this branch leaves it out.
void FKRGameplayTags::AddInputPhotoModeTags( UGameplayTagsManager& Manager )
{
	Input.PhotoMode_FOVScrollAxis = AddTag( Manager, TEXT( "Input.PhotoMode.FOVScrollAxis" ), TEXT( "FOV Scroll Axis input." ) );
	Input.PhotoMode_ToggleInstructionWidgetVisibility = AddTag(
		Manager, TEXT( "Input.PhotoMode.ToggleInstructionWidgetVisibility" ), TEXT( "Toggle Instruction Widget Visibility input." ) );
	Input.PhotoMode_ToggleHiRes = AddTag( Manager, TEXT( "Input.PhotoMode.ToggleHiRes" ), TEXT( "Toggle Hi Res input." ) );
	Input.PhotoMode_ToggleAdvancedPhotoMode = AddTag( Manager, TEXT( "Input.PhotoMode.ToggleAdvancedPhotoMode" ), TEXT( "Toggle Advanced Photo Mode input." ) );
	Input.PhotoMode_TogglePhotoModeDebug = AddTag( Manager, TEXT( "Input.PhotoMode.TogglePhotoModeDebug" ), TEXT( "Toggle Photo Mode Debug input." ) );
	Input.PhotoMode_ToggleSequencer = AddTag( Manager, TEXT( "Input.PhotoMode.ToggleSequencer" ), TEXT( "Toggle Sequencer input." ) );
	Input.PhotoMode_ToggleMouseControl = AddTag( Manager, TEXT( "Input.PhotoMode.ToggleMouseControl" ), TEXT( "Toggle Mouse Control input." ) );
	Input.PhotoMode_TakePhoto = AddTag( Manager, TEXT( "Input.PhotoMode.TakePhoto" ), TEXT( "Take Photo input." ) );
}

// Tags under "Input.Cheats", a branch of its own that can be tested for as a whole.
void FKRGameplayTags::AddCheatTags( UGameplayTagsManager& Manager )
{
	Input.Cheats_ToggleFly = AddTag( Manager, TEXT( "Input.Cheats.ToggleFly" ), TEXT( "Toggle Fly input." ) );
	// Shares its descriptive text with ToggleFly but is a separate tag; neither matches the other.
	Input.Cheats_ToggleGhostFly = AddTag( Manager, TEXT( "Input.Cheats.ToggleGhostFly" ), TEXT( "Toggle Fly input." ) );
	Input.Cheats_Teleport = AddTag( Manager, TEXT( "Input.Cheats.Teleport" ), TEXT( "Teleport input." ) );
}

// Tags under "Input.PlayerMovement". Adding one takes a field in FInputTags and a line here;
// without the line the field stays an empty tag.
void FKRGameplayTags::AddInputPlayerMovementTags( UGameplayTagsManager& Manager )
{
	Input.PlayerMovement_MoveAxis = AddTag( Manager, TEXT( "Input.PlayerMovement.MoveAxis" ), TEXT( "Move Axis input." ) );
	Input.PlayerMovement_LookAxis = AddTag( Manager, TEXT( "Input.PlayerMovement.LookAxis" ), TEXT( "Look Axis input." ) );
	Input.PlayerMovement_TurnAxis = AddTag( Manager, TEXT( "Input.PlayerMovement.TurnAxis" ), TEXT( "Turn Axis input." ) );
	Input.PlayerMovement_Jump = AddTag( Manager, TEXT( "Input.PlayerMovement.Jump" ), TEXT( "Jump input." ) );
	Input.PlayerMovement_Sprint = AddTag( Manager, TEXT( "Input.PlayerMovement.Sprint" ), TEXT( "Sprint input." ) );
	Input.PlayerMovement_Crouch = AddTag( Manager, TEXT( "Input.PlayerMovement.Crouch" ), TEXT( "Crouch input." ) );
	// The two radial menu directions belong to the movement branch, while the tags for the radial
	// menu itself lie under "Input.PlayerActions". A test for one of these branches therefore
	// covers only part of the radial menu input.
	Input.PlayerMovement_RadialMenuDirectionAxis = AddTag(
		Manager, TEXT( "Input.PlayerMovement.RadialMenuDirectionAxis" ), TEXT( "Radial Menu Direction Axis input." ) );
	Input.PlayerMovement_RadialMenuDirectionCursor = AddTag(
		Manager, TEXT( "Input.PlayerMovement.RadialMenuDirectionCursor" ), TEXT( "Radial Menu Direction Cursor input." ) );
}

// Tags under "Input.PlayerActions". Hotbar, Clipboard and BuildGun form groups one level deeper,
// so a test for "Input.PlayerActions" matches their tags too, while a test for
// "Input.PlayerActions.Hotbar" matches that group alone.
void FKRGameplayTags::AddInputPlayerActionTags( UGameplayTagsManager& Manager )
{
	Input.PlayerActions_Use = AddTag( Manager, TEXT( "Input.PlayerActions.Use" ), TEXT( "Use input." ) );
	Input.PlayerActions_Respawn = AddTag( Manager, TEXT( "Input.PlayerActions.Respawn" ), TEXT( "Respawn input." ) );
	Input.PlayerActions_Chat = AddTag( Manager, TEXT( "Input.PlayerActions.Chat" ), TEXT( "Chat input." ) );
	// Separate from "Input.Equipment.BuildGun.PrimaryFire": the last part is the same, but the
	// tags lie in different branches and do not match each other. The same holds for
	// SecondaryFire.
	Input.PlayerActions_PrimaryFire = AddTag( Manager, TEXT( "Input.PlayerActions.PrimaryFire" ), TEXT( "Primary Fire input." ) );
	Input.PlayerActions_SecondaryFire = AddTag( Manager, TEXT( "Input.PlayerActions.SecondaryFire" ), TEXT( "Secondary Fire input." ) );
	// The shortcuts count from 1 to 10, so a slot index that starts at 0 is one less than the
	// number in the tag. Shortcut1 is no parent of Shortcut10, because tags are compared by whole
	// parts between the dots and not by leading characters.
	Input.PlayerActions_Hotbar_Shortcut1 = AddTag( Manager, TEXT( "Input.PlayerActions.Hotbar.Shortcut1" ), TEXT( "Shortcut1 input." ) );
	Input.PlayerActions_Hotbar_Shortcut2 = AddTag( Manager, TEXT( "Input.PlayerActions.Hotbar.Shortcut2" ), TEXT( "Shortcut2 input." ) );
	Input.PlayerActions_Hotbar_Shortcut3 = AddTag( Manager, TEXT( "Input.PlayerActions.Hotbar.Shortcut3" ), TEXT( "Shortcut3 input." ) );
	Input.PlayerActions_Hotbar_Shortcut4 = AddTag( Manager, TEXT( "Input.PlayerActions.Hotbar.Shortcut4" ), TEXT( "Shortcut4 input." ) );
	Input.PlayerActions_Hotbar_Shortcut5 = AddTag( Manager, TEXT( "Input.PlayerActions.Hotbar.Shortcut5" ), TEXT( "Shortcut5 input." ) );
	Input.PlayerActions_Hotbar_Shortcut6 = AddTag( Manager, TEXT( "Input.PlayerActions.Hotbar.Shortcut6" ), TEXT( "Shortcut6 input." ) );
	Input.PlayerActions_Hotbar_Shortcut7 = AddTag( Manager, TEXT( "Input.PlayerActions.Hotbar.Shortcut7" ), TEXT( "Shortcut7 input." ) );
	Input.PlayerActions_Hotbar_Shortcut8 = AddTag( Manager, TEXT( "Input.PlayerActions.Hotbar.Shortcut8" ), TEXT( "Shortcut8 input." ) );
	Input.PlayerActions_Hotbar_Shortcut9 = AddTag( Manager, TEXT( "Input.PlayerActions.Hotbar.Shortcut9" ), TEXT( "Shortcut9 input." ) );
	Input.PlayerActions_Hotbar_Shortcut10 = AddTag( Manager, TEXT( "Input.PlayerActions.Hotbar.Shortcut10" ), TEXT( "Shortcut10 input." ) );
	Input.PlayerActions_Hotbar_RadialMenu = AddTag( Manager, TEXT( "Input.PlayerActions.Hotbar.RadialMenu" ), TEXT( "Radial Menu input." ) );
	// The paging tags are siblings of "Hotbar.RadialMenu", not children: a test for RadialMenu
	// does not match them, a test for Hotbar does.
	Input.PlayerActions_Hotbar_RadialMenuPageDown = AddTag(
		Manager, TEXT( "Input.PlayerActions.Hotbar.RadialMenuPageDown" ), TEXT( "Radial Menu Page Down input." ) );
	Input.PlayerActions_Hotbar_RadialMenuPageUp = AddTag(
		Manager, TEXT( "Input.PlayerActions.Hotbar.RadialMenuPageUp" ), TEXT( "Radial Menu Page Up input." ) );
	// Sits directly under "Input.PlayerActions", so a test for the Hotbar group does not include
	// this radial menu.
	Input.PlayerActions_HandheldSelectionRadialMenu = AddTag(
		Manager, TEXT( "Input.PlayerActions.HandheldSelectionRadialMenu" ), TEXT( "Handheld Selection Radial Menu input." ) );
	Input.PlayerActions_EmoteWheel = AddTag( Manager, TEXT( "Input.PlayerActions.EmoteWheel" ), TEXT( "Emote Wheel input." ) );
	Input.PlayerActions_SampleBuilding = AddTag( Manager, TEXT( "Input.PlayerActions.SampleBuilding" ), TEXT( "Sample Building input." ) );
	// Also outside the Hotbar group in spite of its name; code that tests for all hotbar input by
	// the parent tag has to name this one as well.
	Input.PlayerActions_CycleHotbarAxis = AddTag( Manager, TEXT( "Input.PlayerActions.CycleHotbarAxis" ), TEXT( "Cycle Hotbar Axis input." ) );
	Input.PlayerActions_AttentionPing = AddTag( Manager, TEXT( "Input.PlayerActions.AttentionPing" ), TEXT( "Attention Ping input." ) );
	Input.PlayerActions_MapMarkerMode = AddTag( Manager, TEXT( "Input.PlayerActions.MapMarkerMode" ), TEXT( "Map Marker Mode input." ) );
	Input.PlayerActions_MapMarkerPlace = AddTag( Manager, TEXT( "Input.PlayerActions.MapMarkerPlace" ), TEXT( "Map Marker Place input." ) );
	Input.PlayerActions_ToggleInventory = AddTag( Manager, TEXT( "Input.PlayerActions.ToggleInventory" ), TEXT( "Toggle Inventory input." ) );
	Input.PlayerActions_ToggleCodex = AddTag( Manager, TEXT( "Input.PlayerActions.ToggleCodex" ), TEXT( "Toggle Codex input." ) );
	Input.PlayerActions_ToggleQuickSearch = AddTag( Manager, TEXT( "Input.PlayerActions.ToggleQuickSearch" ), TEXT( "Toggle Quick Search input." ) );
	Input.PlayerActions_ToggleMap = AddTag( Manager, TEXT( "Input.PlayerActions.ToggleMap" ), TEXT( "Toggle Map input." ) );
	Input.PlayerActions_TogglePhotoMode = AddTag( Manager, TEXT( "Input.PlayerActions.TogglePhotoMode" ), TEXT( "Toggle Photo Mode input." ) );
	Input.PlayerActions_ToggleAutoPickup = AddTag( Manager, TEXT( "Input.PlayerActions.ToggleAutoPickup" ), TEXT( "Toggle Auto Pickup input." ) );
	Input.PlayerActions_ToggleFlashlight = AddTag( Manager, TEXT( "Input.PlayerActions.ToggleFlashlight" ), TEXT( "Toggle Flashlight input." ) );
	// Copy and Paste share the parent "Input.PlayerActions.Clipboard", so both can be matched with
	// a single test.
	Input.PlayerActions_Clipboard_Copy = AddTag( Manager, TEXT( "Input.PlayerActions.Clipboard.Copy" ), TEXT( "Clipboard Copy input." ) );
	Input.PlayerActions_Clipboard_Paste = AddTag( Manager, TEXT( "Input.PlayerActions.Clipboard.Paste" ), TEXT( "Clipboard Paste input." ) );
	// The three tags from here on lie under "Input.PlayerActions.BuildGun". AddInputBuildGunTags
	// fills "Input.Equipment.BuildGun", a separate branch, so a test for one of the two does not
	// match tags of the other.
	Input.PlayerActions_BuildGun_Build = AddTag( Manager, TEXT( "Input.PlayerActions.BuildGun.Build" ), TEXT( "BuildGun Build input." ) );
	Input.PlayerActions_BuildGun_Dismantle = AddTag( Manager, TEXT( "Input.PlayerActions.BuildGun.Dismantle" ), TEXT( "BuildGun Dismantle input." ) );
	Input.PlayerActions_BuildGun_Paint = AddTag( Manager, TEXT( "Input.PlayerActions.BuildGun.Paint" ), TEXT( "BuildGun Paint input." ) );
}

// Tags under "Input.Equipment.BuildGun". The first four hang directly from that parent; the rest
// are split by BuildState, DismantleState and PaintState, which lets a test pick out one state or,
// through the parent, the whole group.
void FKRGameplayTags::AddInputBuildGunTags( UGameplayTagsManager& Manager )
{
	Input.Equipment_BuildGun_PrimaryFire = AddTag( Manager, TEXT( "Input.Equipment.BuildGun.PrimaryFire" ), TEXT( "BuildGun PrimaryFire input." ) );
	Input.Equipment_BuildGun_SecondaryFire = AddTag( Manager, TEXT( "Input.Equipment.BuildGun.SecondaryFire" ), TEXT( "BuildGun SecondaryFire input." ) );
	Input.Equipment_BuildGun_ModeSelect = AddTag( Manager, TEXT( "Input.Equipment.BuildGun.ModeSelect" ), TEXT( "BuildGun ModeSelect input." ) );
	Input.Equipment_BuildGun_Scroll = AddTag( Manager, TEXT( "Input.Equipment.BuildGun.Scroll" ), TEXT( "BuildGun Scroll input." ) );
	// A test for "Input.Equipment.BuildGun.BuildState" matches this tag and the next three, but
	// none of the dismantle or paint tags.
	Input.Equipment_BuildGun_BuildState_HologramLock = AddTag(
		Manager, TEXT( "Input.Equipment.BuildGun.BuildState.HologramLock" ), TEXT( "BuildGunBuild HologramLock input." ) );
	Input.Equipment_BuildGun_BuildState_HologramNudgeAxis = AddTag(
		Manager, TEXT( "Input.Equipment.BuildGun.BuildState.HologramNudgeAxis" ), TEXT( "BuildGunBuild HologramNudgeAxis input." ) );
	Input.Equipment_BuildGun_BuildState_SnapToGuidelines = AddTag(
		Manager, TEXT( "Input.Equipment.BuildGun.BuildState.SnapToGuidelines" ), TEXT( "BuildGunBuild SnapToGuidelines input." ) );
	Input.Equipment_BuildGun_BuildState_HotbarSample = AddTag(
		Manager, TEXT( "Input.Equipment.BuildGun.BuildState.HotbarSample" ), TEXT( "BuildGunBuild HotbarSample input." ) );
	// The parent changes to DismantleState here, and to PaintState for the last tag of this
	// method.
	Input.Equipment_BuildGun_DismantleState_ToggleMultiSelect = AddTag(
		Manager, TEXT( "Input.Equipment.BuildGun.DismantleState.ToggleMultiSelect" ), TEXT( "BuildGunDismantle ToggleMultiSelect input." ) );
	Input.Equipment_BuildGun_DismantleState_SetDismantleFilter = AddTag(
		Manager, TEXT( "Input.Equipment.BuildGun.DismantleState.SetDismantleFilter" ), TEXT( "BuildGunDismantle SetDismantleFilter input." ) );
	Input.Equipment_BuildGun_PaintState_SetCustomizeFilter = AddTag(
		Manager, TEXT( "Input.Equipment.BuildGun.PaintState.SetCustomizeFilter" ), TEXT( "BuildGunPaint SetCustomizeFilter input." ) );
}

// Tags under "Input.Equipment.ObjectScanner". Its Cycle is unrelated to "Input.Equipment.Cycle":
// the two share only the parent "Input.Equipment".
void FKRGameplayTags::AddInputObjectScannerTags( UGameplayTagsManager& Manager )
{
	Input.Equipment_ObjectScanner_OpenMenu = AddTag( Manager, TEXT( "Input.Equipment.ObjectScanner.OpenMenu" ), TEXT( "ObjectScanner Open Menu input." ) );
	Input.Equipment_ObjectScanner_Cycle = AddTag( Manager, TEXT( "Input.Equipment.ObjectScanner.Cycle" ), TEXT( "ObjectScanner Cycle input." ) );
}

// A single tag, yet with a level of its own, so its parent "Input.Equipment.ResourceScanner" can
// be tested for like those of the other items.
void FKRGameplayTags::AddInputResourceScannerTags( UGameplayTagsManager& Manager )
{
	Input.Equipment_ResourceScanner_Scan = AddTag( Manager, TEXT( "Input.Equipment.ResourceScanner.Scan" ), TEXT( "ResourceScanner Scan input." ) );
}

// Tags under "Input.Equipment.BoomBox"; a test for "Input.Equipment" matches them together with
// those of the other equipment.
void FKRGameplayTags::AddInputBoomBoxTags( UGameplayTagsManager& Manager )
{
	Input.Equipment_BoomBox_PlayPause = AddTag( Manager, TEXT( "Input.Equipment.BoomBox.PlayPause" ), TEXT( "BoomBox Play/Pause input." ) );
	Input.Equipment_BoomBox_Turbobass = AddTag( Manager, TEXT( "Input.Equipment.BoomBox.Turbobass" ), TEXT( "BoomBox Turbobass input." ) );
	Input.Equipment_BoomBox_ToggleMenu = AddTag( Manager, TEXT( "Input.Equipment.BoomBox.ToggleMenu" ), TEXT( "BoomBox Toggle Menu input." ) );
	Input.Equipment_BoomBox_PutDown = AddTag( Manager, TEXT( "Input.Equipment.BoomBox.PutDown" ), TEXT( "BoomBox Put Down input." ) );
}

// Tags under "Input.Vehicle". The first five are shared ones directly below that parent; the rest
// are split into WheeledVehicle and Train, so a test for one kind leaves out the other.
void FKRGameplayTags::AddInputVehicleTags( UGameplayTagsManager& Manager )
{
	Input.Vehicle_LeaveVehicle = AddTag( Manager, TEXT( "Input.Vehicle.LeaveVehicle" ), TEXT( "Leave Vehicle input." ) );
	Input.Vehicle_Handbrake = AddTag( Manager, TEXT( "Input.Vehicle.Handbrake" ), TEXT( "Handbrake input." ) );
	Input.Vehicle_Honk = AddTag( Manager, TEXT( "Input.Vehicle.Honk" ), TEXT( "Honk input." ) );
	Input.Vehicle_ToggleCamera = AddTag( Manager, TEXT( "Input.Vehicle.ToggleCamera" ), TEXT( "Toggle Camera input." ) );
	Input.Vehicle_ToggleLights = AddTag( Manager, TEXT( "Input.Vehicle.ToggleLights" ), TEXT( "Toggle Lights input." ) );
	Input.Vehicle_WheeledVehicle_OpenRecorder = AddTag( Manager, TEXT( "Input.Vehicle.WheeledVehicle.OpenRecorder" ), TEXT( "Open Recorder input." ) );
	// One tag covers throttle and steering together here, while the three gamepad tags that follow
	// keep throttle, brake and steering apart.
	Input.Vehicle_WheeledVehicle_ThrottleSteerAxis = AddTag(
		Manager, TEXT( "Input.Vehicle.WheeledVehicle.ThrottleSteerAxis" ), TEXT( "Throttle / Steer Axis input." ) );
	Input.Vehicle_WheeledVehicle_GamepadThrottle = AddTag( Manager, TEXT( "Input.Vehicle.WheeledVehicle.GamepadThrottle" ), TEXT( "Gamepad Throttle input." ) );
	Input.Vehicle_WheeledVehicle_GamepadBrake = AddTag( Manager, TEXT( "Input.Vehicle.WheeledVehicle.GamepadBrake" ), TEXT( "Gamepad Break Axis input." ) );
	Input.Vehicle_WheeledVehicle_GamepadSteer = AddTag( Manager, TEXT( "Input.Vehicle.WheeledVehicle.GamepadSteer" ), TEXT( "Gamepad Steer input." ) );
	Input.Vehicle_Train_OpenLocomotiveMenu = AddTag( Manager, TEXT( "Input.Vehicle.Train.OpenLocomotiveMenu" ), TEXT( "Open Locomotive Menu input." ) );
	// The train has separate tags for throttle and steering, unlike the combined ThrottleSteerAxis
	// of wheeled vehicles.
	Input.Vehicle_Train_ThrottleAxis = AddTag( Manager, TEXT( "Input.Vehicle.Train.ThrottleAxis" ), TEXT( "Throttle Axis input." ) );
	Input.Vehicle_Train_SteerAxis = AddTag( Manager, TEXT( "Input.Vehicle.Train.SteerAxis" ), TEXT( "Steer Axis input." ) );
}

// Registers the one tag under "Input.UI"; AudioMessage is a level in between, so further groups
// can be placed beside it.
void FKRGameplayTags::AddInputUITags( UGameplayTagsManager& Manager )
{
	Input.UI_AudioMessage_SkipAudioMessage = AddTag( Manager, TEXT( "Input.UI.AudioMessage.SkipAudioMessage" ), TEXT( "Skip Audio Message Input" ) );
}

// Tags under the root "OnboardingStep". The descriptions are empty, so the manager receives just
// the "(Native) " prefix. A tag carries no sequence: code that needs the order of the steps must
// keep it elsewhere.
void FKRGameplayTags::AddOnboardingStepTags( UGameplayTagsManager& Manager )
{
	OnboardingStep.PlanetFall = AddTag( Manager, TEXT( "OnboardingStep.PlanetFall" ), TEXT( "" ) );
	OnboardingStep.Landed = AddTag( Manager, TEXT( "OnboardingStep.Landed" ), TEXT( "" ) );
	OnboardingStep.EquipStunSpear = AddTag( Manager, TEXT( "OnboardingStep.EquipStunSpear" ), TEXT( "" ) );
	OnboardingStep.DismantleDropPod = AddTag( Manager, TEXT( "OnboardingStep.DismantleDropPod" ), TEXT( "" ) );
	OnboardingStep.PickupIronOre = AddTag( Manager, TEXT( "OnboardingStep.PickupIronOre" ), TEXT( "" ) );
	OnboardingStep.BuildHub = AddTag( Manager, TEXT( "OnboardingStep.BuildHub" ), TEXT( "" ) );
	// The six upgrades are plain siblings with the number in the name. There is no common parent
	// "OnboardingStep.HubUpgrade", so a test for any upgrade has to list all six.
	OnboardingStep.HubUpgrade1 = AddTag( Manager, TEXT( "OnboardingStep.HubUpgrade1" ), TEXT( "" ) );
	OnboardingStep.HubUpgrade2 = AddTag( Manager, TEXT( "OnboardingStep.HubUpgrade2" ), TEXT( "" ) );
	OnboardingStep.HubUpgrade3 = AddTag( Manager, TEXT( "OnboardingStep.HubUpgrade3" ), TEXT( "" ) );
	OnboardingStep.HubUpgrade4 = AddTag( Manager, TEXT( "OnboardingStep.HubUpgrade4" ), TEXT( "" ) );
	OnboardingStep.HubUpgrade5 = AddTag( Manager, TEXT( "OnboardingStep.HubUpgrade5" ), TEXT( "" ) );
	OnboardingStep.HubUpgrade6 = AddTag( Manager, TEXT( "OnboardingStep.HubUpgrade6" ), TEXT( "" ) );
	OnboardingStep.OnboardingComplete = AddTag( Manager, TEXT( "OnboardingStep.OnboardingComplete" ), TEXT( "" ) );
}
