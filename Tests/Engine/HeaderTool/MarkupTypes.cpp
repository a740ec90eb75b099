/*
 * Defines the functions of the markup classes that are written by hand, with results that follow
 * directly from the arguments and the state of the object. The generated source is included at the
 * end, after the definitions.
 */
#include "MarkupTypes.h"

UMarkupBase::UMarkupBase(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
{}

UMarkup::UMarkup() {}

int32 UMarkup::Talk_Implementation(const FString& Words, TArray<int32>& OutLengths) const
{
	OutLengths.Add(Words.Len());
	return OutLengths.Num();
}

FMarkupItem UMarkup::Make(UObject* Object, int32 Count, const FString& Name, float Scale)
{
	FMarkupItem Item;
	// The cast drops the fraction: a Count of 3 at the default Scale of 1.5 gives 4.5 and is
	// stored as 4.
	Item.Count = int32(float(Count) * Scale);
	Item.Names.Add(FName(*Name));
	return Item;
}

bool UMarkup::Decide_Implementation(const FMarkupItem& Item, TArray<FMarkupItem>& Items, UMarkup*& OutOther)
{
	Items.Add(Item);
	OutOther = this;
	// True only if Items held something before this call added to it.
	return Items.Num() > 1;
}

void UMarkup::Server_Set_Implementation(int32 Value, const TArray<FMarkupItem>& Items) { Secret = Value + Items.Num(); }

bool UMarkup::Server_Set_Validate(int32 Value, const TArray<FMarkupItem>& Items) { return Value >= 0; }

void UMarkup::Multicast_Nothing_Implementation() { ++Secret; }

bool UMarkupAnswers::Decide(UMarkup* Self, const FMarkupItem& Item, TArray<FMarkupItem>& Items, UMarkup*& OutOther)
{
	Items.Empty();
	OutOther = nullptr;
	return Item.Count == 3;
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(MarkupTypes)
