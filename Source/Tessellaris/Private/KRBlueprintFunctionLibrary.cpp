/*
 * Serves blueprint requests that concern the whole running game: finding the game instance,
 * leaving for the main menu, switching the culture and telling whether a gamepad is in use. Both
 * ways to the menu check their pointer first and then share SendToMainMenu, which alone decides
 * between host and client. Nothing is kept here between calls.
 */
#include "KRBlueprintFunctionLibrary.h"

#include "Animation/AnimationAsset.h"
#include "Components/DirectionalLightComponent.h"
#include "Components/PrimitiveComponent.h"
#include "Blueprint/WidgetBlueprintLibrary.h"
#include "Buildables/KRBuildable.h"
#include "Components/MeshComponent.h"
#include "Components/ScrollBox.h"
#include "Components/SkeletalMeshComponent.h"
#include "Components/StaticMeshComponent.h"
#include "Engine/Engine.h"
#include "Engine/Texture2D.h"
#include "Factory/KRCustomizationRecipe.h"
#include "GameFramework/Volume.h"
#include "KRGameInstance.h"
#include "Particles/ParticleSystem.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "Resources/KRBuildDescriptor.h"
#include "Resources/KRCategory.h"
#include "UI/KRGameUI.h"
#include "UI/KRHUD.h"
#include "Engine/World.h"
#include "GameFramework/GameModeBase.h"
#include "GameFramework/PlayerController.h"
#include "Internationalization/Culture.h"
#include "Internationalization/Internationalization.h"
#include "KRLogCategories.h"
#include "Misc/ConfigCacheIni.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBlueprintFunctionLibrary )

namespace
{
	void SendToMainMenu( APlayerController& Controller )
	{
		// GetAuthGameMode is null on a client. The host takes the session back to the menu, while
		// a client can only take itself out.
		if( AGameModeBase* GameMode = Controller.GetWorld()->GetAuthGameMode() )
		{
			GameMode->ReturnToMainMenuHost();
		}
		else
		{
			Controller.ClientReturnToMainMenuWithTextReason( FText::GetEmpty() );
		}
		// Runs after either branch, so that a menu widget that held the input does not keep it.
		UWidgetBlueprintLibrary::SetInputMode_GameOnly( &Controller, false );
	}
}

UKRGameInstance* UKRBlueprintFunctionLibrary::GetKRGameInstance( const UObject* WorldContextObject )
{
	// A context without a world is logged and gives null instead of stopping on an assertion.
	const UWorld* const World = GEngine->GetWorldFromContextObject( WorldContextObject, EGetWorldErrorMode::LogAndReturnNull );
	return World ? World->GetGameInstance<UKRGameInstance>() : nullptr;
}

void UKRBlueprintFunctionLibrary::TravelToMainMenu( APlayerController* playerController )
{
	if( !playerController )
	{
		UE_LOG( LogGame, Log, TEXT( "SendToMainMenu: Null player controller supplied" ) );
		return;
	}
	SendToMainMenu( *playerController );
}

void UKRBlueprintFunctionLibrary::SendLocalPlayerToMainMenu( UWorld* world )
{
	if( !world )
	{
		UE_LOG( LogGame, Log, TEXT( "SendLocalPlayerToMainMenu: Provided null world" ) );
		return;
	}
	if( APlayerController* Controller = world->GetFirstPlayerController() )
	{
		SendToMainMenu( *Controller );
	}
}

void UKRBlueprintFunctionLibrary::ChangeLanguage( FString target )
{
	FInternationalization::Get().SetCurrentCulture( target );
	// SetCurrentCulture changes the running session only; this entry records the choice in the
	// engine config.
	GConfig->SetString( TEXT( "Internationalization" ), TEXT( "Culture" ), *target, GEngineIni );
}

FString UKRBlueprintFunctionLibrary::GetLanguage() { return FInternationalization::Get().GetCurrentCulture()->GetName(); }

bool UKRBlueprintFunctionLibrary::IsUsingController( const UObject* WorldContextObject )
{
	// Asks the object itself for its world, so a context without one yields false and writes no
	// log entry.
	const UWorld* const World = WorldContextObject ? WorldContextObject->GetWorld() : nullptr;
	UKRGameInstance* const GameInstance = World ? Cast<UKRGameInstance>( World->GetGameInstance() ) : nullptr;
	// The server test comes before the device query because a dedicated server has no local player
	// with an input device.
	return GameInstance && !GameInstance->IsDedicatedServerInstance() && GameInstance->GetActiveInputDeviceType() == EInputDeviceType::Gamepad;
}
