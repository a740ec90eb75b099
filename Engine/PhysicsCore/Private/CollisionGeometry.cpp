/*
 * Builds the shapes that collision queries work on, and answers where a shape lies and how far a
 * point is from it. The hull and height field factories check their input and return null when it
 * is unusable. The geometry factories instead drop elements that hold such a null, and return an
 * object even if no element is left. Bounds and distance then turn each convex element into an
 * FConvexCore under the owner's transform; planes take part in neither, and height fields only in
 * the bounds.
 */
#include "CollisionGeometry.h"

#include "ConvexCore.h"

#include <LinearMath/btConvexHullComputer.h>

TSharedPtr<const FConvexHull> FConvexHull::Make(const TArray<FVector>& Points)
{
	// The thinnest body, in units of length, that still counts as having a volume.
	constexpr double MinThickness = 1.e-3;
	if (Points.Num() < 4)
	{
		return nullptr;
	}
	for (const FVector& Point : Points)
	{
		if (Point.ContainsNaN())
		{
			return nullptr;
		}
	}

	btConvexHullComputer Computer;
	Computer.compute(&Points[0].X, sizeof(FVector), Points.Num(), 0, 0);
	const TSharedPtr<FConvexHull> Hull = MakeShared<FConvexHull>();
	for (int Index = 0; Index < Computer.vertices.size(); ++Index)
	{
		Hull->Vertices.Add(Points[Computer.original_vertex_index[Index]]); // the source's vertices are used, because those of the hull computer are rounded
	}

	for (int Face = 0; Face < Computer.faces.size(); ++Face)
	{
		// The area vector of the polygon gives the normal even if the first corners lie on one line.
		const btConvexHullComputer::Edge* First = &Computer.edges[Computer.faces[Face]];
		const FVector Base = Hull->Vertices[First->getSourceVertex()];
		FVector Area(0, 0, 0);
		// The polygon is summed as a fan of triangles around Base. The first edge starts at Base
		// and would add nothing, so it is left out.
		for (const btConvexHullComputer::Edge* Edge = First->getNextEdgeOfFace(); Edge != First; Edge = Edge->getNextEdgeOfFace())
		{
			Area += (Hull->Vertices[Edge->getSourceVertex()] - Base) ^ (Hull->Vertices[Edge->getTargetVertex()] - Base);
		}
		FVector Normal = Area.GetSafeNormal(UE_DOUBLE_SMALL_NUMBER * UE_DOUBLE_SMALL_NUMBER);
		if (Normal.IsZero())
		{
			continue;
		}
		// All other points lie inside of the face. That tells which of the two directions of the normal points outwards.
		double Low = 0, High = 0;
		for (const FVector& Vertex : Hull->Vertices)
		{
			const double Distance = (Vertex - Base) | Normal;
			Low = FMath::Min(Low, Distance);
			High = FMath::Max(High, Distance);
		}
		// Base has distance 0, so Low <= 0 <= High. If the points lie at 0 to 5, High exceeds
		// -Low: the normal is reversed and the range becomes -5 to 0.
		if (High > -Low)
		{
			Normal = -Normal;
			Swap(Low, High);
			Low = -Low;
			High = -High;
		}
		if (High - Low < MinThickness)
		{
			return nullptr;
		}
		const FPlane Plane(Base + Normal * High, Normal); // the plane is moved out to the farthest point, so that no point lies outside
		if (!Hull->Faces.ContainsByPredicate([&Plane](const FPlane& Other) { return Other.Equals(Plane, 1.e-6); }))
		{
			Hull->Faces.Add(Plane);
		}
	}
	for (int Index = 0; Index < Computer.edges.size(); ++Index)
	{
		const btConvexHullComputer::Edge& Edge = Computer.edges[Index];
		const FVector Direction = (Hull->Vertices[Edge.getTargetVertex()] - Hull->Vertices[Edge.getSourceVertex()]).GetSafeNormal(1.e-16);
		// The absolute value treats opposite directions as equal, so an edge and its reverse, or
		// parallel edges, are stored once.
		if (!Direction.IsZero() && !Hull->Edges.ContainsByPredicate([&Direction](const FVector& Other) { return std::fabs(Other | Direction) > 1.0 - 1.e-9; }))
		{
			Hull->Edges.Add(Direction);
		}
	}
	return Hull->Faces.Num() >= 4 ? Hull : nullptr;
}

TSharedPtr<const FHeightField> FHeightField::Make(int32 NumX, int32 NumY, TArray<float> InHeights)
{
	// Without the cast, 65536 * 65536 would overflow int32 and could match an empty array, whose
	// first height is read below.
	if (NumX < 2 || NumY < 2 || (int64)NumX * NumY != InHeights.Num())
	{
		return nullptr;
	}
	const TSharedPtr<FHeightField> Field = MakeShared<FHeightField>();
	Field->NumX = NumX;
	Field->NumY = NumY;
	Field->MinHeight = Field->MaxHeight = InHeights[0];
	for (const float Height : InHeights)
	{
		if (!std::isfinite(Height))
		{
			return nullptr;
		}
		Field->MinHeight = FMath::Min(Field->MinHeight, (double)Height);
		Field->MaxHeight = FMath::Max(Field->MaxHeight, (double)Height);
	}
	Field->Heights = MoveTemp(InHeights);
	return Field;
}

// Splits the cell along the diagonal from A to D. Both triangles are wound the same way, so their
// normals point to the same side. X + 1 and Y + 1 must still be in the grid.
void FHeightField::GetTriangles(int32 X, int32 Y, FVector (&Out)[2][3]) const
{
	const FVector A = GetPoint(X, Y), B = GetPoint(X + 1, Y), C = GetPoint(X, Y + 1), D = GetPoint(X + 1, Y + 1);
	Out[0][0] = A;
	Out[0][1] = B;
	Out[0][2] = D;
	Out[1][0] = A;
	Out[1][1] = D;
	Out[1][2] = C;
}

static double GetSizeOfElement(const FCollisionElement& Element)
{
	switch (Element.Kind)
	{
	case ECollisionElement::Plane: return MAX_flt;
	case ECollisionElement::HeightField: return (Element.HeightField->GetBounds().GetSize() * Element.Size).Size();
	case ECollisionElement::Convex: return FBox(Element.Hull->GetVertices()).GetSize().Size();
	default: return 2.0 * Element.Size.Size();
	}
}

TSharedPtr<const FCollisionGeometry> FCollisionGeometry::Make(TArray<FCollisionElement> InElements)
{
	const TSharedPtr<FCollisionGeometry> Geometry = MakeShared<FCollisionGeometry>();
	for (FCollisionElement& Element : InElements)
	{
		// Later code dereferences Hull and HeightField without a check, so such elements must not
		// get in.
		if ((Element.Kind == ECollisionElement::Convex && !Element.Hull) || (Element.Kind == ECollisionElement::HeightField && !Element.HeightField))
		{
			continue;
		}
		// The size is read first, because the element is moved away below.
		Geometry->Size += GetSizeOfElement(Element);
		Geometry->bUnbounded |= Element.Kind == ECollisionElement::Plane;
		Geometry->Elements.Add(MoveTemp(Element));
	}
	return Geometry;
}

TSharedPtr<const FCollisionGeometry> FCollisionGeometry::Make(const FCollisionShape& Shape)
{
	TArray<FCollisionElement> Elements;
	switch (Shape.ShapeType)
	{
	case ECollisionShape::Box: Elements.Add(FCollisionElement::Box(Shape.GetBox())); break;
	case ECollisionShape::Capsule: Elements.Add(FCollisionElement::Capsule(Shape.Capsule.Radius, Shape.Capsule.HalfHeight)); break;
	default: Elements.Add(FCollisionElement::Sphere(Shape.IsSphere() ? Shape.Sphere.Radius : 0.f)); break;
	}
	return Make(MoveTemp(Elements));
}

FBox FCollisionGeometry::GetBounds(const FTransform& Transform) const
{
	// The box stays invalid if there are no elements or only planes.
	FBox Bounds(ForceInit);
	for (const FCollisionElement& Element : Elements)
	{
		if (Element.Kind == ECollisionElement::HeightField)
		{
			Bounds += Element.HeightField->GetBounds().TransformBy(FTransform(Element.Rotation, Element.Center, Element.Size) * Transform);
		}
		else if (Element.Kind != ECollisionElement::Plane)
		{
			Bounds += FConvexCore(Element, Transform, FVector::ZeroVector).GetBounds();
		}
	}
	return Bounds;
}

// Returns 0 if the point is inside an element, and -1 if there is nothing to measure; OutClosest
// is then left unwritten.
double FCollisionGeometry::GetDistance(const FTransform& Transform, const FVector& Point, FVector* OutClosest) const
{
	double Best = -1;
	for (const FCollisionElement& Element : Elements)
	{
		if (Element.Kind == ECollisionElement::HeightField || Element.Kind == ECollisionElement::Plane)
		{
			continue;
		}
		FConvexCore Here;
		Here.Center = FVector::ZeroVector;
		// The query point is the origin here, so Here sits at zero and S.PointOnB is relative to
		// Point.
		const FConvexCore Core(Element, Transform, Point);
		const FSeparation S = ConvexQueries::Separate(Here, Core, -Core.Center);
		// The separation is measured to the core, so the round skin is taken off: a core 5 away
		// with radius 2 is at distance 3.
		const double Distance = FMath::Max(S.Distance - Core.Radius, 0.0);
		if (Best < 0 || Distance < Best)
		{
			Best = Distance;
			if (OutClosest)
			{
				*OutClosest = Distance > 0 ? Point + S.PointOnB + S.Normal * Core.Radius : Point;
			}
		}
	}
	return Best;
}
