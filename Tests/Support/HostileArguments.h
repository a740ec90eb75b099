#pragma once

#include "CoreMinimal.h"
#include "Math/RandomStream.h"

class FNumericProperty;
class FProperty;
class UWorld;

/**
 * Fills the parameters of a call with what a hostile client could send. Each value is drawn by itself, and about half are plausible, so that
 * a hostile value also gets past the checks of the parameters before it.
 */
class FHostileArguments
{
public:
	FHostileArguments(UWorld* InClientWorld, FRandomStream& InRandom)
		: ClientWorld(InClientWorld)
		, Random(InRandom)
	{}

	void FillMembers(const UStruct* Type, void* Container);

	/** The objects that the arguments refer to. */
	TSet<UObject*> NamedObjects;

private:
	/** The objects of one class that the client can name. */
	struct FCandidates
	{
		TArray<UObject*> Own, Foreign;
		/** Class default objects and their subobjects, which a client names by their path. */
		TArray<UObject*> Templates;
	};

	const FCandidates& GetCandidates(UClass* Class);
	void Fill(const FProperty* Property, void* Value);
	void FillNumber(const FNumericProperty* Property, void* Value);
	int32 DrawLength();
	FString DrawText(int32 MaxLength);
	UObject* DrawClass(UClass* Base);
	UObject* DrawObject(UClass* Class);

	bool OneIn(int32 Num) { return Random.RandHelper(Num) == 0; }
	template<class T> T DrawFrom(const TArray<T>& Choices) { return Choices.IsEmpty() ? T() : Choices[Random.RandHelper(Choices.Num())]; }

	UWorld* ClientWorld;
	FRandomStream& Random;
	/** How many containers enclose the value that is being filled. */
	int32 Depth = 0;
	TMap<UClass*, FCandidates> Candidates;
};
