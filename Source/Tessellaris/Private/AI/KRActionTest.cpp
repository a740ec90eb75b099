/*
 * Gives a condition the pawn, controller and action that it judges. They are stored before the
 * Blueprint initialization runs, and the check is true unless it is overridden.
 */
#include "AI/KRActionTest.h"

#include "AI/KRAction.h"
#include "GameFramework/Controller.h"
#include "GameFramework/Pawn.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRActionTest )

UWorld* UKRActionTest::GetWorld() const { return !HasAnyFlags( RF_ClassDefaultObject ) && GetOuter() ? GetOuter()->GetWorld() : nullptr; }

void UKRActionTest::Initialize( APawn* pawn, AController* controller, UKRAction* ownerAction )
{
	mPawn = pawn;
	mController = controller;
	mOwnerAction = ownerAction;
	Initialize_Blueprint( pawn, controller, ownerAction );
}

bool UKRActionTest::ExecuteCheck_Implementation() const { return true; }
