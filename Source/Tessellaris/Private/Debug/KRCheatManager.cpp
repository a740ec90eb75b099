/*
 * Forms the base on which the cheats of this class stand. Remote calls travel over the player
 * controller that owns the cheat manager, since GetFunctionCallspace and CallRemoteFunction hand
 * them to KRSubObjectCalls together with that controller. The getters start at GetCaller and pass
 * null on at each step, so a cheat needs to test only the last result. The aiming methods build on
 * them: an actor is found first, then the part of it nearest to the hit. The filter methods tell
 * the cheat board which values to offer for a parameter.
 */
#include "Debug/KRCheatManager.h"

#include "Camera/PlayerCameraManager.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/PrimitiveComponent.h"
#include "Engine/World.h"
#include "Pipes/KRFluidIntegrantInterface.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "Progression/KRGamePhase.h"
#include "Replication/KRSubObjectCalls.h"
#include "Resources/KRItemDescriptor.h"
#include "Tests/KRGameplayTest.h"
#include "UI/KRHUD.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCheatManager )

// These switches belong to the process and not to one cheat manager, so they keep their values
// when a cheat manager is destroyed.
bool GCheatNoMessages = false;
bool GCheatTurboBuildMode = false;
bool GCheatTurboProductionMode = false;
bool GCheatPlayerAllFly = false;
bool GCheatFactoryDetailReplication = false;

// ---------------------------------------------------------------------------------------------------------------------
// Remote calls

int32 UKRCheatManager::GetFunctionCallspace( UFunction* function, FFrame* stack )
{
	// The class default object has no player controller around it. It must leave here, before the
	// check below would stop the program.
	if( HasAnyFlags( RF_ClassDefaultObject ) )
	{
		return FunctionCallspace::Local;
	}
	APlayerController* const Controller = GetOuterAPlayerController();
	check( Controller );
	// On the server, a cheat manager that its controller has since replaced or dropped must not
	// act any more. Its calls are absorbed, which means they neither run here nor get sent.
	if( Controller->HasAuthority() && Controller->CheatManager != this )
	{
		return FunctionCallspace::Absorbed;
	}
	return KRSubObjectCalls::GetCallspace( Controller, function, stack );
}

bool UKRCheatManager::CallRemoteFunction( UFunction* function, void* parameters, FOutParmRec* outParms, FFrame* stack )
{
	// GetFunctionCallspace keeps the default object's calls local, so a call that arrives here
	// must come from an instance inside a controller.
	check( !HasAnyFlags( RF_ClassDefaultObject ) );
	check( GetOuterAPlayerController() );
	return KRSubObjectCalls::Send( GetOuterAPlayerController(), this, function, parameters, outParms, stack );
}

bool UKRCheatManager::IsInWorld( const AActor* actor ) const { return IsValid( actor ) && actor->GetWorld() && actor->GetWorld() == GetWorld(); }

// ---------------------------------------------------------------------------------------------------------------------
// The player, and what he aims at

AKRPlayerController* UKRCheatManager::GetCaller() const { return HasAnyFlags( RF_ClassDefaultObject ) ? nullptr : Cast<AKRPlayerController>( GetOuter() ); }

AKRPlayerState* UKRCheatManager::GetCallersPlayerState() const { return GetCaller() ? GetCaller()->GetPlayerState<AKRPlayerState>() : nullptr; }

APawn* UKRCheatManager::GetPawn() const { return GetCaller() ? GetCaller()->GetPawn() : nullptr; }

AKRCharacterPlayer* UKRCheatManager::GetCharacter() const { return Cast<AKRCharacterPlayer>( GetPawn() ); }

AKRHUD* UKRCheatManager::GetHUD() const { return GetCaller() ? GetCaller()->GetHUD<AKRHUD>() : nullptr; }

// Returns what the player sees in the middle of his view, up to 10000 units away. out_hitLocation
// is written only if a hit is accepted, so a caller must not read it after a null result that came
// from a missed trace.
AActor* UKRCheatManager::GetOuterPlayersAimedAtActor( FVector& out_hitLocation ) const
{
	const AKRCharacterPlayer* const Character = GetCharacter();
	if( !Character )
	{
		return nullptr;
	}
	FVector Start = Character->GetPawnViewLocation();
	FRotator Rotation = Character->GetBaseAimRotation();
	const APlayerCameraManager* const Camera = GetCaller()->PlayerCameraManager;
	// Outside first person the camera stands apart from the character, so the line starts at the
	// camera to match what the player sees. Without a camera manager the character's eyes have to
	// do.
	if( !Character->IsFirstPerson() && Camera )
	{
		Start = Camera->GetCameraLocation();
		Rotation = Camera->GetCameraRotation();
	}

	constexpr double Reach = 10000.0;
	FCollisionQueryParams Parameters;
	Parameters.AddIgnoredActor( Character );
	FHitResult Hit;
	// A trace that starts inside an object gives no useful surface point, so it counts as no hit.
	if( !GetWorld()->LineTraceSingleByChannel( Hit, Start, Start + Rotation.Vector() * Reach, ECC_WorldDynamic, Parameters ) || Hit.bStartPenetrating )
	{
		return nullptr;
	}
	out_hitLocation = Hit.Location;
	return Hit.GetActor();
}

UPrimitiveComponent* UKRCheatManager::GetOuterPlayersUseComponent() const
{
	const AKRCharacterPlayer* const Character = GetCharacter();
	return Character ? Character->GetCachedUseState().UseComponent.Get() : nullptr;
}

AActor* UKRCheatManager::GetOuterPlayersUseActor() const
{
	const UPrimitiveComponent* const Component = GetOuterPlayersUseComponent();
	return Component ? Component->GetOwner() : nullptr;
}

// Compares the connectors of the aimed-at actor by their distance from the hit point. With
// connectors at 120 and 80 the one at 80 wins, and one at 50 is passed over if it has no fluid
// integrant. The result is null if no connector qualifies.
IKRFluidIntegrantInterface* UKRCheatManager::GetOuterPlayerAimedAtFluidInterface() const
{
	FVector HitLocation;
	const AActor* const Actor = GetOuterPlayersAimedAtActor( HitLocation );
	IKRFluidIntegrantInterface* Nearest = nullptr;
	double NearestDistance = TNumericLimits<float>::Max();
	if( Actor )
	{
		// With false, components of child actors are left out. The hit location is read only in
		// here, where an actor was found and the location is therefore set.
		Actor->ForEachComponent<UKRPipeConnectionComponent>( false,
			[ & ]( const UKRPipeConnectionComponent* connection )
			{
				const double Distance = FVector::Dist( connection->GetConnectorLocation(), HitLocation );
				if( connection->GetFluidIntegrant() && Distance < NearestDistance )
				{
					Nearest = connection->GetFluidIntegrant();
					NearestDistance = Distance;
				}
			} );
	}
	return Nearest;
}

// ---------------------------------------------------------------------------------------------------------------------
// The cheat board

void UKRCheatManager::Cheats()
{
	if( AKRHUD* const HUD = GetHUD() )
	{
		HUD->ToggleCheatBoard();
	}
}

// Item descriptors are narrowed by BaseClassType, while the two filters below set BaseAssetType.
// Only this filter takes an argument, the resource form.
FKRCheatBoardGlobalParameterFilter UKRCheatManager::GlobalParameterFilter_ItemDescriptor() const
{
	FKRCheatBoardGlobalParameterFilter Result;
	Result.Filter = MakeShared<FKRCheatBoardParameterFilter_ItemDescriptor, ESPMode::ThreadSafe>( EResourceForm::RF_SOLID );
	Result.BaseClassType = UKRItemDescriptor::StaticClass();
	return Result;
}

FKRCheatBoardGlobalParameterFilter UKRCheatManager::GlobalParameterFilter_GameplayTest() const
{
	FKRCheatBoardGlobalParameterFilter Result;
	Result.Filter = MakeShared<FKRCheatBoardParameterFilter_GameplayTest, ESPMode::ThreadSafe>();
	Result.BaseAssetType = UKRGameplayTest::StaticClass();
	return Result;
}

FKRCheatBoardGlobalParameterFilter UKRCheatManager::GlobalParameterFilter_GamePhase() const
{
	FKRCheatBoardGlobalParameterFilter Result;
	Result.Filter = MakeShared<FKRCheatBoardParameterFilter_GamePhase, ESPMode::ThreadSafe>();
	Result.BaseAssetType = UKRGamePhase::StaticClass();
	return Result;
}
