/*
 * Numbers the sense classes and ties the configs of sight, hearing and damage to the senses they
 * belong to. An ID is the position of the class name in one static list that all worlds share and
 * that only grows.
 */
#include "Perception/AISense.h"

#include "Perception/AISenseConfig.h"
#include "Perception/AISenseConfig_Damage.h"
#include "Perception/AISenseConfig_Hearing.h"
#include "Perception/AISenseConfig_Sight.h"
#include "Perception/AISense_Damage.h"
#include "Perception/AISense_Hearing.h"
#include "Perception/AISense_Sight.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(AISense)
#include UE_INLINE_GENERATED_CPP_BY_NAME(AISenseConfig)
#include UE_INLINE_GENERATED_CPP_BY_NAME(AISenseConfig_Damage)
#include UE_INLINE_GENERATED_CPP_BY_NAME(AISenseConfig_Hearing)
#include UE_INLINE_GENERATED_CPP_BY_NAME(AISenseConfig_Sight)

FAISenseID UAISense::GetSenseID(const TSubclassOf<UAISense> SenseClass)
{
	// The senses are stored by name, because a library that is loaded again has new classes with the same names.
	static TArray<FName> KnownSenses;
	constexpr int32 MaxSenses = 32;
	if (!SenseClass)
	{
		return FAISenseID();
	}
	// AddUnique returns the existing index for a known name. IDs thus follow the order of the
	// first requests, 0 for the first class and 1 for the next new one, and should not be saved
	// between runs.
	const int32 Index = KnownSenses.AddUnique(SenseClass->GetFName());
	checkf(Index < MaxSenses, TEXT("There are more than %d senses."), MaxSenses);
	return FAISenseID(uint8(Index));
}

TSubclassOf<UAISense> UAISenseConfig_Sight::GetSenseImplementation() const { return UAISense_Sight::StaticClass(); }
TSubclassOf<UAISense> UAISenseConfig_Hearing::GetSenseImplementation() const { return UAISense_Hearing::StaticClass(); }
TSubclassOf<UAISense> UAISenseConfig_Damage::GetSenseImplementation() const { return UAISense_Damage::StaticClass(); }
