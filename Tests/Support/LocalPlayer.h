#pragma once

#include "Engine/GameInstance.h"
#include "GameFramework/Character.h"
#include "GameFramework/CharacterMovementComponent.h"
#include "GameFramework/PlayerController.h"
#include "WorldFixture.h"

/** Lets a player in at the machine of a world itself, which must not be a dedicated server. */
inline APlayerController* AddLocalPlayer(FTestWorld& World)
{
	FString Error;
	World.GetGameInstance()->CreateLocalPlayer(0, Error, true);
	EXPECT_TRUE(Error.IsEmpty()) << testing::PrintToString(Error);
	return World.GetPlayer();
}

/** Lets a player in like AddLocalPlayer, and waits for his character, which then floats where it is. */
inline APlayerController* AddFloatingPlayer(FWorldFixture& Fixture, FTestWorld& World)
{
	APlayerController* const Controller = AddLocalPlayer(World);
	EXPECT_TRUE(Fixture.AdvanceUntil([&] { return Cast<ACharacter>(Controller->GetPawn()) != nullptr; }));
	CastChecked<ACharacter>(Controller->GetPawn())->GetCharacterMovement()->DisableMovement();
	return Controller;
}
