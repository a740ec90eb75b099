/*
 * Implements the probe buildings that make ticking observable. A probe that ticks updates its
 * counters, mixes its number with that of the building connected to its input, and adds itself to
 * a log if it has one. The belt probe replaces the conveyor's tick with mere recording, and its
 * setters write the inherited state that a test wants to present.
 */
#include "FactoryTypes.h"

#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Ports.h"
#include "Power/KRPowerConnectionComponent.h"
#include "Power/KRPowerInfoComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(FactoryTypes)

ATickProbe::ATickProbe()
{
	mFactoryTickFunction.bCanEverTick = true;
	Input = CreateDefaultSubobject<UKRFactoryConnectionComponent>(TEXT("Input0"));
	Input->SetupAttachment(RootComponent);
	for (const TCHAR* Name : { TEXT("Output0"), TEXT("Output1") })
	{
		UKRFactoryConnectionComponent* Output = CreateDefaultSubobject<UKRFactoryConnectionComponent>(Name);
		Output->SetDirection(EFactoryConnectionDirection::FCD_OUTPUT);
		// Sends a grab at this output to the building's own Factory_GrabOutput, which records it.
		Output->SetForwardPeekAndGrabToBuildable(true);
		Output->SetupAttachment(RootComponent);
	}
	PowerInfo = CreateDefaultSubobject<UKRPowerInfoComponent>(TEXT("PowerInfo"));
	PowerConnection = CreateDefaultSubobject<UKRPowerConnectionComponent>(TEXT("PowerConnection"));
	PowerConnection->SetupAttachment(RootComponent);
}

void ATickProbe::Factory_Tick(float DeltaTime)
{
	++NumTicks;
	NumFirstSubSteps += AKRBuildableSubsystem::IsFirstSubStep();
	Time += DeltaTime;
	if (ATickProbe* Source = Cast<ATickProbe>(Input->GetConnectedBuildable()))
	{
		// Both sides are written, and the second line uses the new value of the first, so swapping
		// two ticks changes the result. With 1 here and 2 at the source, this gives 1 * 31 + 2 =
		// 33 and then 2 * 17 + 33 = 67. Overflow simply wraps, as the numbers are unsigned.
		Number = Number * 31 + Source->Number;
		Source->Number = Source->Number * 17 + Number;
	}
	if (TickLog)
	{
		TickLog->Add(this);
	}
}

bool ATickProbe::Factory_GrabOutput_Implementation(
	UKRFactoryConnectionComponent* Connection, FInventoryItem& OutItem, float& OutOffsetBeyond, TSubclassOf<UKRItemDescriptor> Type)
{
	// Output1 adds 1 and any other port 2, so the order in which the outputs are asked also shows.
	Number = Number * 31 + (Connection == GetOutput(this, 1) ? 1 : 2);
	return false;
}

ABeltProbe::ABeltProbe()
{
	mConnection0->SetDirection(EFactoryConnectionDirection::FCD_INPUT);
	mConnection1->SetDirection(EFactoryConnectionDirection::FCD_OUTPUT);
	mLength = 200.f;
}

void ABeltProbe::Factory_Tick(float DeltaTime)
{
	// The base class is not called, so no item moves and no stall state changes here.
	++NumTicks;
	if (TickLog)
	{
		TickLog->Add(this);
	}
}

void ABeltProbe::SetShape(float Length, bool bIsLift)
{
	mLength = Length;
	mIsLift = bIsLift;
}

void ABeltProbe::SetStall(bool bIsStalled, bool bMaySkip, bool bHoldsItem)
{
	mIsStalled = bIsStalled;
	mCanSkipWhenStalled = bMaySkip;
	// One default item is enough to make the belt count as occupied; false empties it.
	mItems.Items.SetNum(bHoldsItem ? 1 : 0);
}
