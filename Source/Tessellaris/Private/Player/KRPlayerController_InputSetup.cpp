/*
 * Connects the controller to the enhanced input system. SetupInputComponent adds the mapping
 * contexts, then applies the player's saved keys, and last binds input tags to handler methods.
 * Contexts can also be added or removed later: SetMappingContextBound takes child contexts along
 * and leaves the rebuild for later, while the two methods ending in Immediately handle a single
 * context. Work on contexts needs a UKRLocalPlayer, and work on bindings needs a
 * UKREnhancedInputComponent; without them these steps do nothing.
 */
#include "Player/KRPlayerController.h"

#include "Input/KREnhancedInputComponent.h"
#include "Input/KRInputMappingContext.h"
#include "Input/KRInputSubsystem.h"
#include "GameFramework/PlayerInput.h"
#include "KRGameplayTags.h"
#include "Player/KRLocalPlayer.h"
#include "Settings/KRGameUserSettings.h"
#include "Settings/KROptionsSettings.h"
#include "UserSettings/EnhancedInputUserSettings.h"

/** Returns the enhanced input subsystem of the controller's player; null unless that player is a UKRLocalPlayer. */
static UEnhancedInputLocalPlayerSubsystem* FindInputSubsystemOfGamePlayer( const APlayerController& controller )
{
	return Cast<UKRLocalPlayer>( controller.GetLocalPlayer() ) ? FindInputSubsystem( &controller ) : nullptr;
}

void AKRPlayerController::SetupInputComponent()
{
	// The base class creates InputComponent, so it has to run before the check and the bindings
	// below.
	Super::SetupInputComponent();
	check( InputComponent );

	// No other context can outrank MAX_int32, so the modifier keys of chords are handled ahead of
	// the mappings that depend on them.
	SetMappingContextBound( mMappingContextChords, true, MAX_int32 );
	SetMappingContextBound( mMappingContext, true, GetMappingContextPriority() );
	SetMappingContextBound( mMappingContextMapMarkerMode, true, GetMappingContextPriority() );

	if( UEnhancedInputLocalPlayerSubsystem* const Subsystem = FindInputSubsystem( this ); IsValid( Subsystem ) )
	{
		SetupSavedKeyMappings( Subsystem );
	}
	if( UKREnhancedInputComponent* const Component = Cast<UKREnhancedInputComponent>( InputComponent ) )
	{
		BindInputActions( *Component );
	}
}

void AKRPlayerController::BindInputActions( UKREnhancedInputComponent& component )
{
	// Triggered can fire on every frame while a key is held, unless a trigger set on the action or
	// mapping limits it. A handler bound this way must not count on one call per press.
	const auto Bind = [ & ]( const FGameplayTag& tag, auto handler, ETriggerEvent triggerEvent = ETriggerEvent::Triggered )
	{ component.BindActionByTag( tag, triggerEvent, this, handler ); };
	const FKRGameplayTags::FInputTags& Tags = FKRGameplayTags::Input;

	Bind( Tags.PlayerActions_Respawn, &ThisClass::Input_Respawn );
	Bind( Tags.PlayerActions_Chat, &ThisClass::Input_Chat );
	Bind( Tags.PlayerActions_Hotbar_Shortcut1, &ThisClass::Input_HotbarShortcut1 );
	Bind( Tags.PlayerActions_Hotbar_Shortcut2, &ThisClass::Input_HotbarShortcut2 );
	Bind( Tags.PlayerActions_Hotbar_Shortcut3, &ThisClass::Input_HotbarShortcut3 );
	Bind( Tags.PlayerActions_Hotbar_Shortcut4, &ThisClass::Input_HotbarShortcut4 );
	Bind( Tags.PlayerActions_Hotbar_Shortcut5, &ThisClass::Input_HotbarShortcut5 );
	Bind( Tags.PlayerActions_Hotbar_Shortcut6, &ThisClass::Input_HotbarShortcut6 );
	Bind( Tags.PlayerActions_Hotbar_Shortcut7, &ThisClass::Input_HotbarShortcut7 );
	Bind( Tags.PlayerActions_Hotbar_Shortcut8, &ThisClass::Input_HotbarShortcut8 );
	Bind( Tags.PlayerActions_Hotbar_Shortcut9, &ThisClass::Input_HotbarShortcut9 );
	Bind( Tags.PlayerActions_Hotbar_Shortcut10, &ThisClass::Input_HotbarShortcut10 );
	// Despite their names, the _Started handlers are bound to Triggered; only the _Completed ones
	// wait for the end of the input.
	Bind( Tags.PlayerActions_HandheldSelectionRadialMenu, &ThisClass::Input_HandheldRadialMenu_Started );
	Bind( Tags.PlayerActions_HandheldSelectionRadialMenu, &ThisClass::Input_HandheldRadialMenu_Completed, ETriggerEvent::Completed );
	Bind( Tags.PlayerActions_Hotbar_RadialMenu, &ThisClass::Input_HotbarRadialMenu_Started );
	Bind( Tags.PlayerActions_Hotbar_RadialMenu, &ThisClass::Input_HotbarRadialMenu_Completed, ETriggerEvent::Completed );
	Bind( Tags.PlayerActions_Hotbar_RadialMenuPageDown, &ThisClass::Input_HotbarRadialMenuPageDown );
	Bind( Tags.PlayerActions_Hotbar_RadialMenuPageUp, &ThisClass::Input_HotbarRadialMenuPageUp );
	Bind( Tags.Pause, &ThisClass::Input_Pause );
	Bind( Tags.CheatMenu, &ThisClass::Input_CheatMenu );
	Bind( Tags.DebugMenu, &ThisClass::Input_DebugMenu, ETriggerEvent::Completed );
	Bind( Tags.PlayerActions_CycleHotbarAxis, &ThisClass::Input_CycleHotbarAxis );
	Bind( Tags.PlayerActions_AttentionPing, &ThisClass::Input_AttentionPing );
	// Bound twice on purpose: Completed brings the release, without which the handler could not
	// end the mode.
	Bind( Tags.PlayerActions_MapMarkerMode, &ThisClass::Input_MapMarkerMode );
	Bind( Tags.PlayerActions_MapMarkerMode, &ThisClass::Input_MapMarkerMode, ETriggerEvent::Completed );
	Bind( Tags.PlayerActions_MapMarkerPlace, &ThisClass::Input_MapMarkerPlace );
	Bind( Tags.PlayerActions_Clipboard_Copy, &ThisClass::Input_ClipboardCopy );
	Bind( Tags.PlayerActions_Clipboard_Paste, &ThisClass::Input_ClipboardPaste );
	Bind( Tags.PlayerActions_ToggleMap, &ThisClass::Input_ToggleMap );
	Bind( Tags.PlayerActions_TogglePhotoMode, &ThisClass::Input_TogglePhotoMode );
	Bind( Tags.PhotoMode_FOVScrollAxis, &ThisClass::Input_PhotoModeFOVScroll );
	Bind( Tags.PhotoMode_ToggleInstructionWidgetVisibility, &ThisClass::Input_PhotoModeToggleInstructionWidget );
	Bind( Tags.PhotoMode_ToggleHiRes, &ThisClass::Input_PhotoModeToggleHiRes );
}

void AKRPlayerController::SetupSavedKeyMappings( UEnhancedInputLocalPlayerSubsystem* subsystem )
{
	const UKRGameUserSettings* const Settings = UKRGameUserSettings::GetKRGameUserSettings();
	if( !Settings || !mMappingContextChords )
	{
		return;
	}

	UEnhancedInputUserSettings* const InputSettings = subsystem->GetUserSettings();
	// The contexts are registered before the loop, because MapPlayerKey can only change mappings
	// that the user settings already know.
	if( UKRLocalPlayer* const LocalPlayer = Cast<UKRLocalPlayer>( GetLocalPlayer() ) )
	{
		LocalPlayer->PopulateEnhancedInputUserSettingsWithContexts( InputSettings );
	}

	for( const FKRCustomInputActionMapping& Saved : Settings->GetPlayerMappedKeys() )
	{
		TArray<TWeakObjectPtr<const UInputAction>> ChordActions;
		// The whole entry is skipped when a modifier is unknown. With the primary key alone, a
		// saved Ctrl+C would turn into a plain C.
		if( !FindChordActions( Saved.ModifierKeys, ChordActions ) )
		{
			UE_LOG( LogInput, Warning, TEXT( "The saved keys of %s are skipped, because one of the modifier keys cannot be part of a chord." ),
				*Saved.ActionName.ToString() );
			continue;
		}
		// An entry without modifiers also gets here, with an empty list of chord actions.
		subsystem->QVT_AddPlayerMappedChordedActions( Saved.ActionName, ChordActions );

		FMapPlayerKeyArgs Arguments;
		Arguments.MappingName = Saved.ActionName;
		// Saved keys go into the first slot only.
		Arguments.Slot = EPlayerMappableKeySlot::First;
		Arguments.NewKey = Saved.PrimaryKey;
		FGameplayTagContainer FailureReason;
		InputSettings->MapPlayerKey( Arguments, FailureReason );
	}

	const UKROptionsSettings* const Options = GetDefault<UKROptionsSettings>();
	// Emptied first, so that a second run does not list the modifiers twice.
	subsystem->QVT_ChordModifierActions.Reset();
	for( const TSoftObjectPtr<UInputAction>& Modifier : { Options->mCtrlInputAction, Options->mShiftInputAction, Options->mAltInputAction } )
	{
		// IsNull is true only when no asset is set in the options. An action that is set but not
		// yet loaded passes, and is loaded on the spot.
		if( !Modifier.IsNull() )
		{
			subsystem->QVT_ChordModifierActions.Add( Modifier.LoadSynchronous() );
		}
	}
	// One rebuild after all changes puts the saved keys and chords into effect together. The flush
	// also clears the state of keys that are pressed at this moment.
	subsystem->RequestRebuildControlMappings( MakeImmediateContextOptions(), EInputMappingRebuildType::RebuildWithFlush );
}

// Translates each modifier key into the action that the chord context maps to it. An empty list
// succeeds. After a failure out_actions may hold the actions found so far, so the caller must not
// use it: if the first key is known and the second is not, it holds one action.
bool AKRPlayerController::FindChordActions( const TArray<FKey>& modifierKeys, TArray<TWeakObjectPtr<const UInputAction>>& out_actions ) const
{
	for( const FKey& Modifier : modifierKeys )
	{
		const auto HasKey = [ &Modifier ]( const FEnhancedActionKeyMapping& mapping ) { return mapping.Key == Modifier; };
		const FEnhancedActionKeyMapping* const Mapping = mMappingContextChords ? mMappingContextChords->GetMappings().FindByPredicate( HasKey ) : nullptr;
		if( !Mapping )
		{
			return false;
		}
		out_actions.Add( Mapping->Action.Get() );
	}
	return true;
}

// Adds or removes a context together with its child contexts. A null context is ignored, so
// optional contexts can be passed without a test. The priority matters only when adding.
void AKRPlayerController::SetMappingContextBound( UInputMappingContext* context, bool bind, int32 priority )
{
	UEnhancedInputLocalPlayerSubsystem* const Subsystem = FindInputSubsystemOfGamePlayer( *this );
	if( !Subsystem || !IsValid( context ) )
	{
		return;
	}

	TArray<UInputMappingContext*> Contexts = { context };
	if( UKRInputMappingContext* const Parent = Cast<UKRInputMappingContext>( context ) )
	{
		TArray<UKRInputMappingContext*> Children;
		// CastChecked cannot fail here, because a subsystem is returned above only if the local
		// player is a UKRLocalPlayer.
		CastChecked<UKRLocalPlayer>( GetLocalPlayer() )->PopulateChildMappingContexts( Parent, Children );
		Contexts.Append( Children );
	}

	FModifyContextOptions Options;
	// A key that is already down must be released before it counts in the changed contexts, so the
	// press that caused the switch does not act again. Without bForceImmediately the rebuild
	// waits, and several changes in one frame can share it.
	Options.bIgnoreAllPressedKeysUntilRelease = true;
	Options.bForceImmediately = false;
	Options.bNotifyUserSettings = true;
	for( const UInputMappingContext* const Each : Contexts )
	{
		if( !bind )
		{
			Subsystem->RemoveMappingContext( Each, Options );
		}
		else if( !Subsystem->HasMappingContext( Each ) )
		{
			// All contexts in the list get the same priority. One that is already present is left
			// alone and keeps its old priority, so it has to be removed first to change that.
			Subsystem->AddMappingContext( Each, priority, Options );
		}
	}
}

// Adds only the context itself, without the children that SetMappingContextBound would include,
// and always at MODE_CONTEXT_PRIORITY.
void AKRPlayerController::AddMappingContextImmediately( UInputMappingContext* context )
{
	UEnhancedInputLocalPlayerSubsystem* const Subsystem = FindInputSubsystemOfGamePlayer( *this );
	if( Subsystem && context && !Subsystem->HasMappingContext( context ) )
	{
		Subsystem->AddMappingContext( context, MODE_CONTEXT_PRIORITY, MakeImmediateContextOptions() );
	}
}

void AKRPlayerController::RemoveMappingContextImmediately( UInputMappingContext* context )
{
	if( UEnhancedInputLocalPlayerSubsystem* const Subsystem = FindInputSubsystemOfGamePlayer( *this ) )
	{
		Subsystem->RemoveMappingContext( context, MakeImmediateContextOptions() );
	}
}

void AKRPlayerController::BindToAction( const UInputAction* action, ETriggerEvent triggerEvent, FKRRuntimeInputActionDelegate delegate )
{
	UKREnhancedInputComponent* const Component = Cast<UKREnhancedInputComponent>( InputComponent );
	if( Component && action )
	{
		// The delegate only carries an object and a function name. The function is found by that
		// name when the input fires, so it must be a UFUNCTION of that object.
		Component->BindAction( action, triggerEvent, delegate.GetUObject(), delegate.GetFunctionName() );
	}
}

// Expects the object that the delegate given to BindToAction was bound to, and removes all its
// bindings at once. Passing this controller would also take away the handlers from
// BindInputActions.
void AKRPlayerController::ClearActionBindingsForObject( UObject* object )
{
	if( UKREnhancedInputComponent* const Component = Cast<UKREnhancedInputComponent>( InputComponent ) )
	{
		Component->ClearBindingsForObject( object );
	}
}
