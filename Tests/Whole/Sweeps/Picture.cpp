/*
 * Lists the parts of an actor by name and transform, so that the copies of a building on two
 * machines, or two holograms, can be compared. GetPicture collects components, clearance boxes and
 * the children of a hologram, and DescribeDifferences pairs the parts of two such lists. An empty
 * result means that they match.
 */
#include "Picture.h"

#include "Buildables/KRClearanceInterface.h"
#include "Components/SkeletalMeshComponent.h"
#include "GameFramework/Actor.h"
#include "Hologram/KRHologram.h"

/** Returns the component's name without the number that makes a generated name unique. */
static FString GetPartName(const USceneComponent* Component)
{
	FString Name = Component->GetName();
	int32 Underscore = INDEX_NONE;
	// Generated numbers can differ between machines, so Mesh_12 becomes Mesh, while Mesh_Left
	// keeps its name.
	if (Name.FindLastChar(TEXT('_'), Underscore) && Name.RightChop(Underscore + 1).IsNumeric())
	{
		Name.LeftInline(Underscore);
	}
	return Name;
}

/** Returns whether the component was generated only for the player at this machine: a moving part of a machine, or the arc of a jump pad at which he aims. */
static bool IsOnlyForShow(const USceneComponent* Component)
{
	const UPrimitiveComponent* const Mesh = Cast<UPrimitiveComponent>(Component);
	// Default subobjects always stay in the picture, even without collision.
	return Mesh && !Mesh->HasAnyFlags(RF_DefaultSubObject)
		&& (Mesh->IsA<USkeletalMeshComponent>() || Mesh->GetCollisionEnabled() == ECollisionEnabled::NoCollision);
}

FPicture GetPicture(const AActor* Actor)
{
	FPicture Picture;
	if (!Actor)
	{
		return Picture;
	}
	for (const USceneComponent* const Component : TInlineComponentArray<USceneComponent*>(Actor))
	{
		if (!IsOnlyForShow(Component))
		{
			Picture.Emplace(GetPartName(Component), Component->GetComponentTransform());
		}
	}
	if (Actor->GetClass()->ImplementsInterface(UKRClearanceInterface::StaticClass()))
	{
		TArray<FKRClearanceData> Boxes;
		IKRClearanceInterface::Execute_GetClearanceData(Actor, Boxes);
		for (const FKRClearanceData& Box : Boxes)
		{
			const FTransform Place = Box.RelativeTransform * Actor->GetActorTransform();
			// The scale carries the half size of the box, so that boxes of different sizes differ
			// even when their centres agree.
			Picture.Emplace(
				TEXT("a clearance box"), FTransform(Place.GetRotation(), Place.TransformPosition(Box.ClearanceBox.GetCenter()), Box.ClearanceBox.GetExtent()));
		}
	}
	for (const AKRHologram* const Child :
		Actor->IsA<AKRHologram>() ? CastChecked<AKRHologram>(Actor)->GetHologramChildren() : TArray<TObjectPtr<AKRHologram>>())
	{
		// A disabled child is left out together with its own children, since the recursion does
		// not reach them.
		if (!Child->IsDisabled())
		{
			Picture.Append(GetPicture(Child));
		}
	}
	return Picture;
}

static bool AreSamePlace(const FTransform& A, const FTransform& B)
{
	// The tolerances allow for small differences in position, rotation and scale. The last one
	// also applies to the half size of clearance boxes.
	return A.GetLocation().Equals(B.GetLocation(), 0.5) && A.GetRotation().Equals(B.GetRotation(), 0.005) && A.GetScale3D().Equals(B.GetScale3D(), 0.01);
}

static FString DescribePart(const TPair<FString, FTransform>& Part, const TCHAR* Fault)
{
	return FString::Printf(TEXT("%s %s be at %s, turned by %s, scaled by %s\n"), *Part.Key, Fault, *Part.Value.GetLocation().ToString(),
		*Part.Value.Rotator().ToString(), *Part.Value.GetScale3D().ToString());
}

FString DescribeDifferences(const FPicture& Expected, const FPicture& Actual)
{
	FString Lines;
	FPicture Left = Actual;
	for (const auto& Part : Expected)
	{
		// A matched part is taken out, so two equal parts need two partners. A part that has moved
		// gives two lines: where it should be, and where it should not.
		const int32 Match = Left.IndexOfByPredicate([&Part](const auto& Other) { return Other.Key == Part.Key && AreSamePlace(Other.Value, Part.Value); });
		if (Match != INDEX_NONE)
		{
			Left.RemoveAt(Match);
			continue;
		}
		Lines += DescribePart(Part, TEXT("should"));
	}
	for (const auto& Part : Left)
	{
		Lines += DescribePart(Part, TEXT("should not"));
	}
	return Lines;
}
