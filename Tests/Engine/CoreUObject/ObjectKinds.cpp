/*
 * Supplies the bodies of the test objects: constructors that build parts, events that leave
 * visible traces, and counters for destruction and loading. A subclass steers the parts of its
 * parent through the object initializer.
 */
#include "ObjectKinds.h"

#include "UObject/Class.h"

void UTestNode::AddReferencedObjects(UObject* InThis, FReferenceCollector& Collector)
{
	// Native is not a property, so the collector learns of its objects only here.
	Collector.AddReferencedObjects(static_cast<UTestNode*>(InThis)->Native);
	Super::AddReferencedObjects(InThis, Collector);
}

void UTestNode::BeginDestroy()
{
	++NumDestroyed;
	Super::BeginDestroy();
}

void UTestPart::PostLoad()
{
	Super::PostLoad();
	++NumPostLoads;
}

UTestDeepPart::UTestDeepPart() { Inner = CreateDefaultSubobject<UTestPart>(TEXT("Inner")); }

UTestOwner::UTestOwner(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
{
	Left = CreateDefaultSubobject<UTestPart>(TEXT("Left"));
	Right = ObjectInitializer.CreateDefaultSubobject<UTestPart>(this, TEXT("Right"));
	// Optional, so a subclass may leave it out and Extra is then null.
	Extra = CreateOptionalDefaultSubobject<UTestPart>(TEXT("Extra"));
	Deep = CreateDefaultSubobject<UTestDeepPart>(TEXT("Deep"));
	Left->Neighbour = Right;
}

int32 UTestOwner::Describe_Implementation(const FString& Text, int32 Limit, FString& OutText)
{
	OutText = Text.Left(Limit);
	// Limit must not be zero. "abcdef" with 2 gives "ab" and 3.
	return Text.Len() / Limit;
}

bool UTestOwner::Server_Pay_Validate(int32 Amount) { return Amount >= 0; }

void UTestOwner::Server_Pay_Implementation(int32 Amount) { Count -= Amount; }

void UTestOwner::HandleEvent(int32 Amount, UObject* Sender)
{
	Count += Amount;
	Title = Sender->GetName();
}

bool UTestOwner::CallRemoteFunction(UFunction* Function, void* Parms, FOutParmRec* OutParms, FFrame* Stack)
{
	// Nothing is sent; the name is the only record.
	RemoteCalls.Add(Function->GetFName());
	return true;
}

// The overrides must be in place before the parent constructor runs, since that creates the parts.
UTestChild::UTestChild(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer.SetDefaultSubobjectClass<UTestOtherPart>(TEXT("Right"))
			  .DoNotCreateDefaultSubobject(TEXT("Extra"))
			  .SetNestedDefaultSubobjectClass(TEXT("Deep.Inner"), UTestOtherPart::StaticClass()))
{}

int32 UTestBodies::DescribeLoudly(UTestOwner* Self, const FString& Text, int32 Limit, FString& OutText)
{
	OutText = Self->GetName() + TEXT(" says ") + Text.ToUpper();
	// Negative, to tell it from the native body.
	return -Limit;
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(ObjectKinds)
