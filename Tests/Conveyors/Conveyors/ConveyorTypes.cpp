/*
 * Hands out and collects numbered items at the ends of a conveyor line, so that a lost, doubled or
 * reordered item shows in the numbers. A grab on the output takes the next number from NumGiven,
 * and each factory tick pulls at most one item from the input and appends its number to Taken. The
 * number travels as the Charge of the item's state, which MakeState writes and GetNumber reads
 * back.
 */
#include "ConveyorTypes.h"

#include "Buildings.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "LanternState.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(ConveyorTypes)

ABeltTerminal::ABeltTerminal()
{
	mFactoryTickFunction.bCanEverTick = true;
	Input = CreateDefaultSubobject<UKRFactoryConnectionComponent>(TEXT("Input0"));
	Input->SetupAttachment(RootComponent);
	Output = CreateDefaultSubobject<UKRFactoryConnectionComponent>(TEXT("Output0"));
	Output->SetupAttachment(RootComponent);
	Output->SetDirection(EFactoryConnectionDirection::FCD_OUTPUT);
	Output->SetForwardPeekAndGrabToBuildable(true);
}

void ABeltTerminal::BeginPlay()
{
	Super::BeginPlay();
	ItemClasses = { LoadContentClass(TEXT("Items/Desc_TinOre")), LoadContentClass(TEXT("Items/Desc_TinPlate")) };
}

void ABeltTerminal::Factory_Tick(float DeltaTime)
{
	FInventoryItem Item;
	float OffsetBeyond = 0.f;
	// The grab stays last because it removes the item; while an earlier condition fails, the line
	// keeps what it holds.
	if (bTakes && HasAuthority() && Input->IsConnected() && Input->Factory_GrabOutput(Item, OffsetBeyond))
	{
		Taken.Add(GetNumber(Item));
	}
}

bool ABeltTerminal::Factory_GrabOutput_Implementation(
	UKRFactoryConnectionComponent* Connection, FInventoryItem& OutItem, float& OutOffsetBeyond, TSubclassOf<UKRItemDescriptor> Type)
{
	// NumGiven is also the next number: with MaxGiven at 3, the items are 0, 1 and 2, and later
	// requests leave OutItem untouched.
	if (NumGiven >= MaxGiven)
	{
		return false;
	}
	OutItem = MakeItem(NumGiven++);
	return true;
}

static FLanternState MakeState(int32 Number)
{
	FLanternState State;
	// A float holds whole numbers exactly up to 16777216, well above the default MaxGiven.
	State.Charge = static_cast<float>(Number);
	return State;
}

FInventoryItem ABeltTerminal::MakeItem(int32 Number) const
{
	// BeginPlay fills ItemClasses, so no item can be made before it.
	FInventoryItem Item(ItemClasses[Number % 2]);
	Item.SetItemState(MakeState(Number));
	return Item;
}

int32 ABeltTerminal::GetNumber(const FInventoryItem& Item)
{
	const FLanternState* const State = Item.ItemState.GetValueAs<FLanternState>();
	return State ? static_cast<int32>(State->Charge) : -1;
}

FKRDynamicStruct AOldItemState::ConvertToItemState(TSubclassOf<UKRItemDescriptor> ItemClass) const { return MakeState(Number); }

ALiftProbe::ALiftProbe()
{
	mIsLift = true;
	mLength = 400.f;
	mSpeed = 120.f;
	mConnection0->SetDirection(EFactoryConnectionDirection::FCD_INPUT);
	mConnection1->SetDirection(EFactoryConnectionDirection::FCD_OUTPUT);
	mConnection1->SetRelativeLocation(FVector(0.0, 0.0, 400.0));
}
