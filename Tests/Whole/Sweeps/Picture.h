#pragma once

#include "CoreMinimal.h"

class AActor;

/**
 * Where a machine has the parts of an actor: its components, its clearance boxes and, for a hologram, its children. Parts that have no names of their own
 * are listed by their class.
 */
using FPicture = TArray<TPair<FString, FTransform>>;

/** Returns an empty picture for null. */
FPicture GetPicture(const AActor* Actor);

/** Returns one line for each part that only one of the pictures has, or has elsewhere. */
FString DescribeDifferences(const FPicture& Expected, const FPicture& Actual);
