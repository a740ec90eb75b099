/*
 * Gives code compile-time names for gameplay tags, so that a misspelt input action or tutorial
 * step is a compile error and not a failed lookup at run time. The tags sit in two shared static
 * structs, one for input and one for the tutorial, and callers read them straight from there
 * without creating an object. The fields start out as empty tags and become usable when
 * InitializeNativeTags has run. Code that copies a tag earlier keeps an empty one, because filling
 * the statics later does not reach the copy. The registration methods take the tag manager by
 * reference and are split by group.
 */
#pragma once

#include "GameplayTagContainer.h"

class UGameplayTagsManager;

/** The tags that code knows by name: the player's input actions and the steps of the tutorial. */
struct TESSELLARIS_API FKRGameplayTags
{
	/** Each field is the tag of the same name: PhotoMode_TakePhoto is "Input.PhotoMode.TakePhoto". */
	struct FInputTags
	{
		/* Without an underscore in the name there is no group level: this is "Input.Pause",
		   directly below the root. */
		FGameplayTag Pause;
		FGameplayTag CheatMenu;
		FGameplayTag DebugMenu;

		FGameplayTag Cheats_ToggleFly;
		FGameplayTag Cheats_ToggleGhostFly;
		FGameplayTag Cheats_Teleport;

		FGameplayTag PlayerMovement_MoveAxis;
		FGameplayTag PlayerMovement_LookAxis;
		FGameplayTag PlayerMovement_TurnAxis;
		FGameplayTag PlayerMovement_Jump;
		FGameplayTag PlayerMovement_Sprint;
		FGameplayTag PlayerMovement_Crouch;
		FGameplayTag PlayerMovement_RadialMenuDirectionAxis;
		FGameplayTag PlayerMovement_RadialMenuDirectionCursor;

		FGameplayTag GamepadMenu_CancelMenu;

		FGameplayTag PhotoMode_FOVScrollAxis;
		FGameplayTag PhotoMode_ToggleInstructionWidgetVisibility;
		FGameplayTag PhotoMode_ToggleHiRes;
		FGameplayTag PhotoMode_ToggleAdvancedPhotoMode;
		FGameplayTag PhotoMode_TogglePhotoModeDebug;
		FGameplayTag PhotoMode_ToggleSequencer;
		FGameplayTag PhotoMode_ToggleMouseControl;
		FGameplayTag PhotoMode_TakePhoto;

		/* The slots are numbered from 1 to 10 and there is no slot 0, so a zero-based index needs
		   one added: index 9 belongs to Shortcut10. They are separate fields, not an array, so
		   code that loops over them needs its own list. */
		FGameplayTag PlayerActions_Hotbar_Shortcut1;
		FGameplayTag PlayerActions_Hotbar_Shortcut2;
		FGameplayTag PlayerActions_Hotbar_Shortcut3;
		FGameplayTag PlayerActions_Hotbar_Shortcut4;
		FGameplayTag PlayerActions_Hotbar_Shortcut5;
		FGameplayTag PlayerActions_Hotbar_Shortcut6;
		FGameplayTag PlayerActions_Hotbar_Shortcut7;
		FGameplayTag PlayerActions_Hotbar_Shortcut8;
		FGameplayTag PlayerActions_Hotbar_Shortcut9;
		FGameplayTag PlayerActions_Hotbar_Shortcut10;
		FGameplayTag PlayerActions_Hotbar_RadialMenu;
		/* Only an underscore starts a new tag level. RadialMenuPageDown is therefore a sibling of
		   RadialMenu, not its child, and a parent match on RadialMenu does not include it. */
		FGameplayTag PlayerActions_Hotbar_RadialMenuPageDown;
		FGameplayTag PlayerActions_Hotbar_RadialMenuPageUp;

		FGameplayTag PlayerActions_Use;
		FGameplayTag PlayerActions_Respawn;
		FGameplayTag PlayerActions_Chat;
		FGameplayTag PlayerActions_PrimaryFire;
		FGameplayTag PlayerActions_SecondaryFire;
		FGameplayTag PlayerActions_EmoteWheel;
		FGameplayTag PlayerActions_SampleBuilding;
		FGameplayTag PlayerActions_CycleHotbarAxis;
		FGameplayTag PlayerActions_AttentionPing;
		FGameplayTag PlayerActions_MapMarkerMode;
		FGameplayTag PlayerActions_MapMarkerPlace;
		FGameplayTag PlayerActions_ToggleInventory;
		FGameplayTag PlayerActions_ToggleCodex;
		FGameplayTag PlayerActions_ToggleQuickSearch;
		FGameplayTag PlayerActions_ToggleMap;
		FGameplayTag PlayerActions_TogglePhotoMode;
		FGameplayTag PlayerActions_ToggleAutoPickup;
		FGameplayTag PlayerActions_ToggleFlashlight;
		FGameplayTag PlayerActions_Clipboard_Copy;
		FGameplayTag PlayerActions_Clipboard_Paste;
		/* These three lie below "Input.PlayerActions.BuildGun", a different branch from the
		   Equipment_BuildGun fields, so a match on one branch never catches the other. */
		FGameplayTag PlayerActions_BuildGun_Build;
		FGameplayTag PlayerActions_BuildGun_Dismantle;
		FGameplayTag PlayerActions_BuildGun_Paint;
		FGameplayTag PlayerActions_HandheldSelectionRadialMenu;

		FGameplayTag Equipment_Cycle;
		FGameplayTag Equipment_CycleNext;
		FGameplayTag Equipment_Holster;
		FGameplayTag Equipment_Reload;

		/* Not the same tag as PlayerActions_PrimaryFire: this one is
		   "Input.Equipment.BuildGun.PrimaryFire", and the two compare unequal although their last
		   part is the same. */
		FGameplayTag Equipment_BuildGun_PrimaryFire;
		FGameplayTag Equipment_BuildGun_SecondaryFire;
		FGameplayTag Equipment_BuildGun_ModeSelect;
		FGameplayTag Equipment_BuildGun_Scroll;
		/* The state adds one more level, as in "Input.Equipment.BuildGun.BuildState.HologramLock".
		   MatchesTag against "Input.Equipment.BuildGun" accepts it, while MatchesTagExact does
		   not. */
		FGameplayTag Equipment_BuildGun_BuildState_HologramLock;
		FGameplayTag Equipment_BuildGun_BuildState_HologramNudgeAxis;
		FGameplayTag Equipment_BuildGun_BuildState_SnapToGuidelines;
		FGameplayTag Equipment_BuildGun_BuildState_HotbarSample;
		FGameplayTag Equipment_BuildGun_DismantleState_ToggleMultiSelect;
		FGameplayTag Equipment_BuildGun_DismantleState_SetDismantleFilter;
		FGameplayTag Equipment_BuildGun_PaintState_SetCustomizeFilter;

		FGameplayTag Equipment_ObjectScanner_OpenMenu;
		FGameplayTag Equipment_ObjectScanner_Cycle;

		FGameplayTag Equipment_ResourceScanner_Scan;

		FGameplayTag Equipment_BoomBox_PlayPause;
		FGameplayTag Equipment_BoomBox_Turbobass;
		FGameplayTag Equipment_BoomBox_ToggleMenu;
		FGameplayTag Equipment_BoomBox_PutDown;

		FGameplayTag Vehicle_LeaveVehicle;
		FGameplayTag Vehicle_Handbrake;
		FGameplayTag Vehicle_Honk;
		FGameplayTag Vehicle_ToggleCamera;
		FGameplayTag Vehicle_ToggleLights;
		FGameplayTag Vehicle_WheeledVehicle_OpenRecorder;
		FGameplayTag Vehicle_WheeledVehicle_ThrottleSteerAxis;
		FGameplayTag Vehicle_WheeledVehicle_GamepadThrottle;
		FGameplayTag Vehicle_WheeledVehicle_GamepadBrake;
		FGameplayTag Vehicle_WheeledVehicle_GamepadSteer;
		FGameplayTag Vehicle_Train_OpenLocomotiveMenu;
		FGameplayTag Vehicle_Train_ThrottleAxis;
		FGameplayTag Vehicle_Train_SteerAxis;

		FGameplayTag UI_AudioMessage_SkipAudioMessage;
	};

	/* Steps of the tutorial. A tag holds a name and no position, so the order of the fields cannot
	   be read back from the tags; code that needs to know which step comes first must keep that
	   order itself. */
	struct FOnboardingStepTags
	{
		FGameplayTag PlanetFall;
		FGameplayTag Landed;
		FGameplayTag EquipStunSpear;
		FGameplayTag DismantleDropPod;
		FGameplayTag PickupIronOre;
		FGameplayTag BuildHub;
		FGameplayTag HubUpgrade1;
		FGameplayTag HubUpgrade2;
		FGameplayTag HubUpgrade3;
		FGameplayTag HubUpgrade4;
		FGameplayTag HubUpgrade5;
		FGameplayTag HubUpgrade6;
		FGameplayTag OnboardingComplete;
	};

	/* One set for the whole process. Treat it as read-only once filled, since every reader sees
	   the same fields. Until then all the fields are empty and so compare equal to each other,
	   which makes a comparison of two of them meaningless. */
	static FInputTags Input;
	static FOnboardingStepTags OnboardingStep;

	/** Fills the tag fields; only the first call has an effect. Settings classes that hold such tags call it when they are constructed. */
	static void InitializeNativeTags();

	/* Adds nothing itself: what a call registers is whatever AddInputTags registers. */
	static void AddAllTags( UGameplayTagsManager& Manager ) { AddInputTags( Manager ); }
	static void AddInputTags( UGameplayTagsManager& Manager );
	static void AddInputPhotoModeTags( UGameplayTagsManager& Manager );
	static void AddCheatTags( UGameplayTagsManager& Manager );
	static void AddInputPlayerMovementTags( UGameplayTagsManager& Manager );
	static void AddInputPlayerActionTags( UGameplayTagsManager& Manager );
	static void AddInputBuildGunTags( UGameplayTagsManager& Manager );
	static void AddInputObjectScannerTags( UGameplayTagsManager& Manager );
	static void AddInputResourceScannerTags( UGameplayTagsManager& Manager );
	static void AddInputBoomBoxTags( UGameplayTagsManager& Manager );
	static void AddInputVehicleTags( UGameplayTagsManager& Manager );
	static void AddInputUITags( UGameplayTagsManager& Manager );
	static void AddOnboardingStepTags( UGameplayTagsManager& Manager );
};
