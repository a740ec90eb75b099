/*
 * Marks a spot for every player: the replicated actor runs the same BeginPlay on each machine, and
 * there it adds a map and compass entry and tells the local game UI. Both steps read the actor's
 * location and mOwningPlayerState, so whoever spawns the actor has to set these before BeginPlay.
 * Nothing is sent back to the server.
 */
#include "Representation/KRAttentionPingActor.h"

#include "Engine/Texture2D.h"
#include "Engine/World.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "Representation/KRActorRepresentationManager.h"
#include "Representation/KRPingActorRepresentation.h"
#include "UI/KRGameUI.h"
#include "UI/KRHUD.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRAttentionPingActor )

AKRAttentionPingActor::AKRAttentionPingActor()
{
	bReplicates = true;
	bReplicateMovement = true;
	// Each machine makes its own representation, so the actor must reach every client.
	bAlwaysRelevant = true;
}

void AKRAttentionPingActor::BeginPlay()
{
	Super::BeginPlay();
	// The actor's life span and that of its representation are separate values; the entry gets
	// mActorRepresentationLifeSpan when it is created.
	SetLifeSpan( mLifeSpan );
	AddPingRepresentation();
	ShowOnHUD();
}

void AKRAttentionPingActor::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRAttentionPingActor, mOwningPlayerState );
}

void AKRAttentionPingActor::AddPingRepresentation()
{
	if( AKRActorRepresentationManager* const Manager = AKRActorRepresentationManager::Get( GetWorld() ) )
	{
		// White stands in when no player state is set or it has not resolved on this machine yet.
		// The color is read once, here.
		const FLinearColor Color = mOwningPlayerState ? mOwningPlayerState->GetPlayerColorData().PingColor : FLinearColor::White;
		Manager->CreateAndAddNewRepresentationNoActor( GetActorLocation(), mCompassTexture, Color, mActorRepresentationLifeSpan, true, true,
			ERepresentationType::RT_Ping, UKRPingActorRepresentation::StaticClass() );
	}
}

void AKRAttentionPingActor::ShowOnHUD()
{
	const AKRPlayerController* const Controller = Cast<AKRPlayerController>( GetWorld()->GetFirstPlayerController() );
	const AKRHUD* const HUD = Controller ? Controller->GetHUD<AKRHUD>() : nullptr;
	// Without a local HUD, as on a dedicated server, the chain of null checks ends here and no
	// ping is shown.
	if( UKRGameUI* const GameUI = HUD ? HUD->GetGameUI() : nullptr )
	{
		GameUI->ShowAttentionPing( mOwningPlayerState, GetActorLocation() );
	}
}
