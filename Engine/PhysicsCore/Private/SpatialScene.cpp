/*
 * Keeps the bodies of a scene and answers rays, sweeps and overlaps against them. A query runs in
 * stages: the tree of bounds proposes bodies, Decide drops those that the filter excludes, and
 * FNarrowPhase tests the rest element by element, in coordinates relative to the query's start.
 * Bodies without bounds bypass the tree and are visited first. Hits carry a rank made from size,
 * place and age, so that the order among equal distances does not depend on how the tree is
 * searched. Changes update a body's slot and the tree and are reported to listeners, through which
 * FRigidBodySimulation follows the scene.
 */
#include "SpatialScene.h"

#include "BoundsTree.h"
#include "ConvexCore.h"

#include <algorithm>
#include <tuple>

namespace
{
	/** A body of the scene, with its geometry and its transform. */
	struct FBody
	{
		FTransform Transform;
		TSharedPtr<const FCollisionGeometry> Geometry;
		FSpatialBodyInfo Info;
		// Taken from NextAge when the body is added, so it follows the order of adding even where
		// a slot is reused. It is the last criterion of a rank.
		uint32 Age = 0;
		// False for a slot that waits in FreeBodies. RemoveBody checks it, so removing an index
		// twice does not list the slot twice.
		bool bUsed = false;

		// Rounds size and place so that tiny numerical differences do not change the order of
		// bodies. With the offset of 0.3, both 99.9999 and 100.5 become 100, and the step to 101
		// comes near 100.7.
		FSpatialRank GetRank() const
		{
			// Buildings often stand at whole units and at simple fractions of them, so the limit lies at none of these.
			const auto Round = [](double Value) { return std::floor(Value + 0.3); };
			const FVector& Place = Transform.GetTranslation();
			return { Round(Geometry->GetSize() * Transform.GetScale3D().GetAbsMax()), FVector(Round(Place.X), Round(Place.Y), Round(Place.Z)), Age };
		}
	};

	// Judges a body by its info alone, so callers ask this before any costly geometry test. The
	// exclusions come first and override whatever the responses say.
	ESpatialResponse Decide(const FSpatialBodyInfo& Info, const FSpatialFilter& Filter)
	{
		if (!(Filter.bForPhysics ? Info.bPhysics : Info.bQuery))
		{
			return ESpatialResponse::Ignore;
		}
		for (const uint32 Id : Filter.IgnoredOwners)
		{
			if (Id == Info.OwnerId)
			{
				return ESpatialResponse::Ignore;
			}
		}
		for (const uint32 Id : Filter.IgnoredComponents)
		{
			if (Id == Info.ComponentId)
			{
				return ESpatialResponse::Ignore;
			}
		}
		if (Info.bMovable ? Filter.bIgnoreMovable : Filter.bIgnoreStatic)
		{
			return ESpatialResponse::Ignore;
		}
		// In this mode only the bit of the body's type counts: with ObjectTypes 8, a body of type
		// 3 gives Block and one of type 2 gives Ignore. The responses and the flags
		// bIgnoreOverlaps and bIgnoreBlocks are not consulted.
		if (Filter.Kind == FSpatialFilter::ByObjectType)
		{
			return (Filter.ObjectTypes >> Info.ObjectType) & 1 ? ESpatialResponse::Block : ESpatialResponse::Ignore;
		}
		// Both sides have a say: the body's response to the query's channel, and the query's
		// response to the body's type. The lower value wins, so this line relies on the numeric
		// order of ESpatialResponse.
		const ESpatialResponse Response = FMath::Min(Info.Responses.Get(Filter.Channel), Filter.Responses.Get(Info.ObjectType));
		if ((Response == ESpatialResponse::Overlap && Filter.bIgnoreOverlaps) || (Response == ESpatialResponse::Block && Filter.bIgnoreBlocks))
		{
			return ESpatialResponse::Ignore;
		}
		return Response;
	}

	/** Sorts hits by distance. Among equal ones, bodies that hold the start come first, and then their ranks decide. */
	bool IsBefore(const FSpatialHit& A, const FSpatialHit& B)
	{
		// Times are compared exactly. A tolerance would make the order intransitive, and std::sort
		// needs a strict weak ordering.
		if (A.Time != B.Time)
		{
			return A.Time < B.Time;
		}
		if (A.bStartPenetrating != B.bStartPenetrating)
		{
			return A.bStartPenetrating;
		}
		return A.Rank < B.Rank;
	}

	/** The range of a height field's cells that lie under a box. */
	struct FCellRange
	{
		int32 X0, Y0, X1, Y1;

		FCellRange(const FHeightField& Field, const FBox& Local)
			: X0(Clamp(Local.Min.X, Field.GetNumX()))
			, Y0(Clamp(Local.Min.Y, Field.GetNumY()))
			, X1(Clamp(Local.Max.X, Field.GetNumX()))
			, Y1(Clamp(Local.Max.Y, Field.GetNumY()))
		{}

		// Num points along an axis make Num - 1 cells, so the last index is Num - 2. With five
		// points, -3.2 gives 0, 2.7 gives 2 and 9 gives 3. A box beside the field thus gets border
		// cells, whose triangles ForEachTriangle then drops by their bounds.
		static int32 Clamp(double Place, int32 Num) { return (int32)FMath::Clamp(std::floor(Place), 0.0, (double)(Num - 2)); }
	};

	/** The shape of a query. Its elements are placed relative to an origin near it. */
	struct FQueryShape
	{
		TArray<FConvexCore, TInlineAllocator<1>> Cores;
		FBox Bounds{ ForceInit }; // relative to the origin

		// A geometry made only of height fields and planes leaves Cores empty and Bounds without a
		// valid box. Callers that use Bounds therefore check Cores first.
		FQueryShape(const FCollisionGeometry& Geometry, const FTransform& Transform, const FVector& Origin)
		{
			for (const FCollisionElement& Element : Geometry.GetElements())
			{
				if (Element.Kind != ECollisionElement::HeightField && Element.Kind != ECollisionElement::Plane) // height fields and planes never move
				{
					Cores.Emplace(Element, Transform, Origin);
					Bounds += Cores.Last().GetBounds();
				}
			}
		}
	};

	/** Tests one body against one shape exactly, after the tree of bounds has found that they may meet. */
	struct FNarrowPhase
	{
		// Refers into the scene's array of bodies, which may move when a body is added, so this
		// object must not outlive its query.
		const FBody& Body;
		const FVector Origin; // the positions of the query are relative to this point
		FTransform Local; // the body's transform relative to the origin
		const bool bFindStart; // elements that the shape overlaps at its start count as hits

		FNarrowPhase(const FBody& InBody, const FVector& InOrigin, bool bInFindStart = true)
			: Body(InBody)
			, Origin(InOrigin)
			, Local(InBody.Transform)
			, bFindStart(bInFindStart)
		{
			// Only the translation is shifted. Far from the world's origin this keeps the
			// coordinates small, so the exact tests lose less precision.
			Local.SetTranslation(InBody.Transform.GetTranslation() - InOrigin);
		}

		/** Calls Func for each triangle of a height field near a box, until it returns true. */
		template<typename FuncType> bool ForEachTriangle(const FCollisionElement& Element, const FBox& Box, const FuncType& Func) const
		{
			const FHeightField& Field = *Element.HeightField;
			const FTransform Place = GroundTransform(Element);
			// In grid space a cell is one unit wide. Under a rotation the transformed box grows,
			// so the range can include cells that the real box misses. The bounds of each triangle
			// sort these out below.
			const FCellRange Range(Field, Box.InverseTransformBy(Place));
			for (int32 Y = Range.Y0; Y <= Range.Y1; ++Y)
			{
				for (int32 X = Range.X0; X <= Range.X1; ++X)
				{
					FVector Triangles[2][3];
					Field.GetTriangles(X, Y, Triangles);
					for (FVector(&Triangle)[3] : Triangles)
					{
						FBox Bounds(ForceInit);
						for (FVector& Point : Triangle)
						{
							Point = Place.TransformPosition(Point);
							Bounds += Point;
						}
						if (Bounds.Intersect(Box) && Func(Triangle))
						{
							return true;
						}
					}
				}
			}
			return false;
		}

		// The transforms apply from left to right: from the grid to the element, with Size as the
		// scale, then through the body's transform to the query's coordinates.
		FTransform GroundTransform(const FCollisionElement& Element) const { return FTransform(Element.Rotation, Element.Center, Element.Size) * Local; }

		// The body's scale moves the plane's point but stays out of the normal, which comes from
		// the rotations alone.
		FPlane GroundPlane(const FCollisionElement& Element) const
		{
			const FQuat Rotation = Local.GetRotation() * Element.Rotation;
			return FPlane(Local.TransformPosition(Element.Center), Rotation.GetAxisZ());
		}

		bool Overlaps(const FQueryShape& Shape) const
		{
			for (const FCollisionElement& Element : Body.Geometry->GetElements())
			{
				for (const FConvexCore& Core : Shape.Cores)
				{
					if (Element.Kind == ECollisionElement::Plane)
					{
						// The support point against the normal is the core's lowest one, so it
						// decides for the whole core. If it lies 30 above the plane, a radius of
						// 34 makes an overlap. The space below the plane counts as solid, so a
						// shape far beneath it overlaps too.
						const FPlane Plane = GroundPlane(Element);
						if (Plane.PlaneDot(Core.Support(-Plane.GetNormal())) <= Core.Radius)
						{
							return true;
						}
					}
					else if (Element.Kind == ECollisionElement::HeightField)
					{
						if (ForEachTriangle(
								Element, Core.GetBounds(), [&](const FVector(&Triangle)[3]) { return ConvexQueries::Overlap(Core, FConvexCore(Triangle)); }))
						{
							return true;
						}
					}
					else if (ConvexQueries::Overlap(Core, FConvexCore(Element, Local, FVector::ZeroVector)))
					{
						return true;
					}
				}
			}
			return false;
		}

		// Takes the hit if it is the body's best so far. Hit is read only once bFound is set. At
		// equal times the earlier element stays, except that an element holding the start
		// displaces one that does not.
		void TakeRayHit(FSpatialHit& Hit, bool& bFound, const ConvexQueries::FRayHit& Ray, int32 Element, const FVector& Delta) const
		{
			const double Time = Ray.bInside ? 0 : Ray.Time;
			if ((Ray.bInside && !bFindStart) || (bFound && (Time > Hit.Time || (Time == Hit.Time && !(Ray.bInside && !Hit.bStartPenetrating)))))
			{
				return;
			}
			bFound = true;
			Hit.Element = Element;
			Hit.Time = Time;
			Hit.bStartPenetrating = Ray.bInside;
			Hit.PenetrationDepth = 0;
			// A start inside an element offers no surface to take a normal from, so the normal
			// points back along the ray. For a ray without length it is the zero vector.
			Hit.Normal = Hit.ImpactNormal = Ray.bInside ? -Delta.GetSafeNormal() : Ray.Normal;
		}

		/** Tests a ray that starts at the origin. */
		bool RayCast(const FVector& Delta, double MaxTime, FSpatialHit& OutHit) const
		{
			bool bFound = false;
			const TArray<FCollisionElement>& Elements = Body.Geometry->GetElements();
			for (int32 Index = 0; Index < Elements.Num(); ++Index)
			{
				const FCollisionElement& Element = Elements[Index];
				ConvexQueries::FRayHit Ray;
				if (Element.Kind == ECollisionElement::Plane)
				{
					const FPlane Plane = GroundPlane(Element);
					// The ray starts at the origin, so its height above the plane is -W. A start
					// 50 above and a way of 200 straight down give Distance 50, Approach 200 and a
					// time of 0.25. A ray that runs parallel or away gets MAX_dbl, which lies
					// beyond MaxTime.
					const double Distance = -Plane.W, Approach = -(Delta | Plane.GetNormal());
					Ray.bInside = Distance <= 0;
					Ray.Time = Ray.bInside ? 0 : Approach > 0 ? Distance / Approach : MAX_dbl;
					Ray.Normal = Plane.GetNormal();
					if (Ray.Time <= MaxTime)
					{
						TakeRayHit(OutHit, bFound, Ray, Index, Delta);
					}
				}
				else if (Element.Kind == ECollisionElement::HeightField)
				{
					if (RayCastGround(Element, Delta, MaxTime, Ray))
					{
						TakeRayHit(OutHit, bFound, Ray, Index, Delta);
					}
				}
				else if (ConvexQueries::RayCast(FConvexCore(Element, Local, FVector::ZeroVector), FVector::ZeroVector, Delta, MaxTime, Ray))
				{
					TakeRayHit(OutHit, bFound, Ray, Index, Delta);
				}
			}
			return bFound;
		}

		/** Visits the cells under the ray one after the other. */
		bool RayCastGround(const FCollisionElement& Element, const FVector& Delta, double MaxTime, ConvexQueries::FRayHit& Out) const
		{
			const FHeightField& Field = *Element.HeightField;
			const FTransform Place = GroundTransform(Element);
			// The transform keeps fractions of the way, so times found in grid space hold for the
			// query unchanged.
			const FVector Start = Place.InverseTransformPosition(FVector::ZeroVector), Way = Place.InverseTransformVector(Delta);
			const FBox Bounds = Field.GetBounds();
			double Time = 0, Last = MaxTime;
			for (int32 Axis = 0; Axis < 3; ++Axis)
			{
				// Widens the bounds a little. Those of a flat field have no height, and rounding
				// could otherwise make the ray miss them.
				const double Room = 1.e-6 * (1.0 + std::fabs(Start[Axis]));
				const double Low = Bounds.Min[Axis] - Room - Start[Axis], High = Bounds.Max[Axis] + Room - Start[Axis];
				// A ray parallel to this pair of faces lies between them all the way or misses the
				// field. Handling it apart also avoids a division by zero.
				if (std::fabs(Way[Axis]) < 1.e-30)
				{
					if (Low > 0 || High < 0)
					{
						return false;
					}
					continue;
				}
				const double A = Low / Way[Axis], B = High / Way[Axis];
				// Min and Max tell entry from exit for either direction of travel. The ray is
				// within the bounds from the latest entry to the earliest exit, and misses them if
				// the entry comes after the exit.
				Time = FMath::Max(Time, FMath::Min(A, B));
				Last = FMath::Min(Last, FMath::Max(A, B));
			}
			if (Time > Last)
			{
				return false;
			}

			const FVector Enter = Start + Way * Time;
			int32 X = FCellRange::Clamp(Enter.X, Field.GetNumX()), Y = FCellRange::Clamp(Enter.Y, Field.GetNumY());
			while (Time <= Last)
			{
				FVector Triangles[2][3];
				Field.GetTriangles(X, Y, Triangles);
				bool bFound = false;
				double Best = MaxTime;
				for (const FVector(&Triangle)[3] : Triangles)
				{
					ConvexQueries::FRayHit Ray;
					if (ConvexQueries::RayTriangle(Triangle, Start, Way, Best, Ray))
					{
						Best = Ray.Time;
						Out = Ray;
						bFound = true;
					}
				}
				// Cells are visited in the order in which the ray crosses them, so the first cell
				// with a hit ends the search.
				if (bFound)
				{
					// A normal needs the reciprocal scale to stay perpendicular to its surface.
					// With a scale of (100, 100, 50), a rise of one per cell becomes 50 per 100
					// units, and the grid normal (-1, 0, 1) becomes (-0.01, 0, 0.02). Large scales
					// leave a very short vector, hence the tiny tolerance.
					const FVector Recip = FTransform::GetSafeScaleReciprocal(Place.GetScale3D());
					Out.Normal = Place.GetRotation().RotateVector(Out.Normal * Recip).GetSafeNormal(1.e-30);
					return true;
				}
				// The times at which the ray leaves the cell along X and along Y. With Start.X at
				// 2.25 and X at 2, a Way.X of 4 gives 0.1875, and one of -4 gives 0.0625.
				const double NextX = Way.X > 0 ? (X + 1 - Start.X) / Way.X : Way.X < 0 ? (X - Start.X) / Way.X : MAX_dbl;
				const double NextY = Way.Y > 0 ? (Y + 1 - Start.Y) / Way.Y : Way.Y < 0 ? (Y - Start.Y) / Way.Y : MAX_dbl;
				// On a tie Y steps first, and X follows in the next round at the same time. A ray
				// through a corner thus also visits the cell in between.
				if (NextX < NextY)
				{
					X += Way.X > 0 ? 1 : -1;
					Time = NextX;
				}
				else
				{
					Y += Way.Y > 0 ? 1 : -1;
					Time = NextY;
				}
				// A ray along the field's Z axis has MAX_dbl for both directions and is done after
				// one cell. The other conditions keep GetTriangles from being asked for a cell
				// outside the grid.
				if (Time == MAX_dbl || X < 0 || Y < 0 || X > Field.GetNumX() - 2 || Y > Field.GetNumY() - 2)
				{
					return false;
				}
			}
			return false;
		}

		// Chooses like TakeRayHit, but among elements that hold the start the deepest wins: of
		// depths 2 and 5 at time 0, the 5 stays in whichever order they come. Adding Origin turns
		// the contact point into a world position.
		void TakeSweepHit(FSpatialHit& Hit, bool& bFound, const ConvexQueries::FSweepHit& Sweep, int32 Element, const FVector& SurfaceNormal) const
		{
			if (Sweep.bStartPenetrating && !bFindStart)
			{
				return;
			}
			if (bFound)
			{
				const bool bDeeper = Sweep.bStartPenetrating && (!Hit.bStartPenetrating || Sweep.Depth > Hit.PenetrationDepth);
				if (Sweep.Time > Hit.Time || (Sweep.Time == Hit.Time && !bDeeper))
				{
					return;
				}
			}
			bFound = true;
			Hit.Element = Element;
			Hit.Time = Sweep.Time;
			Hit.bStartPenetrating = Sweep.bStartPenetrating;
			Hit.PenetrationDepth = Sweep.Depth;
			Hit.ImpactPoint = Sweep.Point + Origin;
			Hit.Normal = Sweep.Normal;
			Hit.ImpactNormal = SurfaceNormal;
		}

		bool Sweep(const FQueryShape& Shape, const FVector& Delta, double MaxTime, FSpatialHit& OutHit) const
		{
			bool bFound = false;
			const TArray<FCollisionElement>& Elements = Body.Geometry->GetElements();
			for (int32 Index = 0; Index < Elements.Num(); ++Index)
			{
				const FCollisionElement& Element = Elements[Index];
				for (const FConvexCore& Core : Shape.Cores)
				{
					const auto Test = [&](const FConvexCore& Other)
					{
						ConvexQueries::FSweepHit Hit;
						if (ConvexQueries::Sweep(Core, Other, Delta, MaxTime, Hit))
						{
							TakeSweepHit(OutHit, bFound, Hit, Index,
								Hit.bStartPenetrating ? Hit.Normal : ConvexQueries::SurfaceNormal(Other, Hit.Point, Delta.GetSafeNormal(1.e-30), Hit.Normal));
						}
					};
					if (Element.Kind == ECollisionElement::Plane)
					{
						const FPlane Plane = GroundPlane(Element);
						const FVector Lowest = Core.Support(-Plane.GetNormal());
						// Gap is the free distance between the rounded shape and the plane. With
						// the lowest core point 44 above, a radius of 34 and a way of 40 straight
						// down, Gap is 10, Approach 40 and the time 0.25. The contact point is
						// then at 44 - 10 - 34 = 0, on the plane.
						const double Gap = Plane.PlaneDot(Lowest) - Core.Radius, Approach = -(Delta | Plane.GetNormal());
						ConvexQueries::FSweepHit Hit;
						Hit.bStartPenetrating = Gap < -ConvexQueries::Skin;
						// A gap between -Skin and zero counts as touching, not as penetrating.
						// Such a shape is stopped only if it moves into the plane, so it can slide
						// along it or leave. The check also guarantees a positive Approach for the
						// division below.
						if (!Hit.bStartPenetrating && (Approach <= 0 || Gap > Approach * MaxTime))
						{
							continue;
						}
						Hit.Time = Hit.bStartPenetrating ? 0 : FMath::Max(Gap, 0.0) / Approach;
						Hit.Depth = Hit.bStartPenetrating ? -Gap : 0;
						Hit.Normal = Plane.GetNormal();
						Hit.Point = Lowest + Delta * Hit.Time - Plane.GetNormal() * Core.Radius;
						TakeSweepHit(OutHit, bFound, Hit, Index, Hit.Normal);
					}
					else if (Element.Kind == ECollisionElement::HeightField)
					{
						const FBox Start = Core.GetBounds();
						// One box around both ends of the move. On a long diagonal it takes in
						// many triangles far from the path, so the lambda sweeps the shape's box
						// against each triangle's bounds before the exact test.
						const FBox Way = (Start + Start.ShiftBy(Delta * MaxTime)).ExpandBy(ConvexQueries::Skin);
						ForEachTriangle(Element, Way,
							[&](const FVector(&Triangle)[3])
							{
								FVector Location, Normal;
								float Time;
								const FBox Bounds = FBox(Triangle, 3).ExpandBy(ConvexQueries::Skin);
								if (FMath::LineExtentBoxIntersection(
										Bounds, Start.GetCenter(), Start.GetCenter() + Delta * MaxTime, Start.GetExtent(), Location, Normal, Time))
								{
									Test(FConvexCore(Triangle));
								}
								// Returning false keeps the walk going, because a later triangle
								// may be hit sooner.
								return false;
							});
					}
					else
					{
						Test(FConvexCore(Element, Local, FVector::ZeroVector));
					}
				}
			}
			return bFound;
		}
	};
}

// The sizes are swapped between the two sides, so they compare in reverse: a body of size 300
// comes before one of size 100. Equal sizes fall back to the smaller X, Y and Z, and then to the
// lower age.
bool FSpatialRank::operator<(const FSpatialRank& Other) const
{
	return std::tie(Other.Size, Place.X, Place.Y, Place.Z, Age) < std::tie(Size, Other.Place.X, Other.Place.Y, Other.Place.Z, Other.Age);
}

struct FSpatialScene::FImpl
{
	// Callers keep indices into this array as handles, so slots are reused but never shifted.
	// Adding a body may move the array, which ends all references into it.
	TArray<FBody> Bodies;
	TArray<int32> FreeBodies;
	TArray<int32> Unbounded; // bodies without bounds, which are not in the tree
	FBoundsTree Tree;
	uint32 NextAge = 1;
	TFunction<void(int32, bool)> ChangeListener;
	TFunction<void(const FBox&)> AreaListener;
	// Zero whenever no AreaListener is set. NotifyArea relies on this and calls the listener
	// without checking it.
	uint32 AreaObjectTypes = 0;

	// Reports the area that the body covers now. Moving a body or replacing its geometry calls
	// this before and after, so that the listener hears of the area left as well as the one
	// entered.
	void NotifyArea(int32 Index) const
	{
		const FBody& Body = Bodies[Index];
		if ((AreaObjectTypes >> Body.Info.ObjectType & 1) && Body.Geometry->GetElements().Num() > 0)
		{
			constexpr double WholeWorld = 1.e9;
			AreaListener(Body.Geometry->IsUnbounded() ? FBox(FVector(-WholeWorld), FVector(WholeWorld)) : Body.Geometry->GetBounds(Body.Transform));
		}
	}

	void NotifyChange(int32 Index, bool bRemoved = false) const
	{
		if (ChangeListener)
		{
			ChangeListener(Index, bRemoved);
		}
	}

	/** Returns the bounds that the tree stores. Those of moving bodies have some room around them, so that small steps do not change the tree. */
	static FBox StoredBounds(const FBody& Body)
	{
		// MoveBody compares a body's tight bounds with these. A movable body that shifts by 15
		// units from where it was inserted leaves the tree alone. At 25 it is inserted again, with
		// fresh room around it.
		const FBox Bounds = Body.Geometry->GetBounds(Body.Transform);
		return Body.Info.bMovable ? Bounds.ExpandBy(20.0) : Bounds;
	}
	// A body whose geometry has no elements goes into neither the tree nor Unbounded, so searches
	// do not find it although its slot is in use.
	void Link(int32 Index)
	{
		const FBody& Body = Bodies[Index];
		if (Body.Geometry->IsUnbounded())
		{
			Unbounded.Add(Index);
		}
		else if (Body.Geometry->GetElements().Num() > 0)
		{
			Tree.Insert(Index, StoredBounds(Body));
		}
	}
	// Goes by where the index is stored and not by the geometry. For a body that is in neither
	// place, the last Remove finds nothing to do.
	void Unlink(int32 Index)
	{
		if (Tree.Contains(Index))
		{
			Tree.Remove(Index);
		}
		else
		{
			Unbounded.Remove(Index);
		}
	}

	/** Calls Test(body, response, MaxTime, hit) for the bodies along the way, which returns whether there is a hit. Keeps the nearest blocking hit. */
	template<typename TestType>
	bool FindSingle(
		FSpatialHit& Best, const FVector& Center, const FVector& Delta, const FVector& HalfSize, const FSpatialFilter& Filter, const TestType& Test) const
	{
		bool bFound = false;
		const auto Visit = [&](int32 Index, double MaxTime)
		{
			const FBody& Body = Bodies[Index];
			FSpatialHit Hit;
			if (Decide(Body.Info, Filter) == ESpatialResponse::Block && Test(Body, MaxTime, Hit))
			{
				Hit.Body = Index;
				Hit.Rank = Body.GetRank();
				Hit.bBlocking = true;
				if (!bFound || IsBefore(Hit, Best))
				{
					Best = Hit;
					bFound = true;
				}
			}
			// The returned time shortens the rest of the search. Tests must still report a hit at
			// exactly this time, or ranks could not settle ties and the order of the visits would
			// decide.
			return bFound ? Best.Time : MaxTime;
		};
		double MaxTime = 1;
		for (const int32 Index : Unbounded)
		{
			MaxTime = Visit(Index, MaxTime);
		}
		Tree.SearchAlong(Center, Delta, HalfSize, MaxTime, Visit);
		return bFound;
	}

	// Collects hits and returns whether one of them has the response Block. With object types,
	// Decide answers Block for each match, so the result then tells whether anything was hit.
	template<typename TestType>
	bool FindMulti(TArray<FSpatialHit>& OutHits, const FVector& Center, const FVector& Delta, const FVector& HalfSize, const FSpatialFilter& Filter,
		const TestType& Test) const
	{
		OutHits.Reset();
		const bool bAll = Filter.bThroughBlocks || Filter.Kind == FSpatialFilter::ByObjectType; // object types never block
		bool bBlocked = false;
		double FirstBlock = 1;
		const auto Visit = [&](int32 Index, double MaxTime)
		{
			const FBody& Body = Bodies[Index];
			const ESpatialResponse Response = Decide(Body.Info, Filter);
			FSpatialHit Hit;
			if (Response != ESpatialResponse::Ignore && Test(Body, MaxTime, Hit))
			{
				Hit.Body = Index;
				Hit.Rank = Body.GetRank();
				Hit.bBlocking = Response == ESpatialResponse::Block;
				OutHits.Add(Hit);
				if (Hit.bBlocking)
				{
					bBlocked = true;
					FirstBlock = FMath::Min(FirstBlock, Hit.Time);
				}
			}
			// Hits beyond the nearest block may already be in the list if they were found before
			// it, which is why the list is cut after sorting.
			return bAll ? 1.0 : FirstBlock;
		};
		double MaxTime = 1;
		for (const int32 Index : Unbounded)
		{
			MaxTime = Visit(Index, MaxTime);
		}
		Tree.SearchAlong(Center, Delta, HalfSize, MaxTime, Visit);

		std::sort(OutHits.GetData(), OutHits.GetData() + OutHits.Num(), IsBefore);
		// For example, overlaps at 0.2, 0.5 and 0.7 and two blocks at 0.5 leave the overlaps at
		// 0.2 and 0.5, followed by the block that IsBefore puts first.
		if (!bAll)
		{
			// The overlaps up to the first blocking hit are kept, and that hit itself.
			int32 Kept = 0;
			bool bBlockKept = false;
			for (int32 Index = 0; Index < OutHits.Num(); ++Index)
			{
				const bool bBlock = OutHits[Index].bBlocking;
				if (OutHits[Index].Time <= FirstBlock && !(bBlock && bBlockKept))
				{
					// Kept never runs ahead of Index, so no hit is overwritten before it has been
					// read.
					OutHits[Kept++] = OutHits[Index];
					bBlockKept |= bBlock;
				}
			}
			OutHits.SetNum(Kept);
			if (bBlockKept) // the blocking hit comes last, also among hits at the same distance
			{
				// The partition must be stable, or the overlaps would lose their sorted order.
				std::stable_partition(OutHits.GetData(), OutHits.GetData() + OutHits.Num(), [](const FSpatialHit& Hit) { return !Hit.bBlocking; });
			}
		}
		return bBlocked;
	}

	/** Calls Func(index, response) for each body that the shape overlaps, until it returns false. */
	template<typename FuncType>
	void ForEachOverlap(const FCollisionGeometry& Geometry, const FTransform& Transform, const FSpatialFilter& Filter, const FuncType& Func) const
	{
		const FVector Origin = Transform.GetTranslation();
		const FQueryShape Shape(Geometry, Transform, Origin);
		if (Shape.Cores.Num() == 0 || Transform.ContainsNaN())
		{
			return;
		}
		bool bGoOn = true;
		const auto Visit = [&](int32 Index)
		{
			const FBody& Body = Bodies[Index];
			// The tree search is not told to stop. Once Func has returned false, the remaining
			// candidates count as ignored and skip the exact test.
			const ESpatialResponse Response = bGoOn ? Decide(Body.Info, Filter) : ESpatialResponse::Ignore;
			if (Response != ESpatialResponse::Ignore && FNarrowPhase(Body, Origin).Overlaps(Shape))
			{
				bGoOn = Func(Index, Response);
			}
		};
		for (const int32 Index : Unbounded)
		{
			Visit(Index);
		}
		Tree.Search(Shape.Bounds.ShiftBy(Origin), Visit);
	}
};

FSpatialScene::FSpatialScene()
	: Impl(MakeUnique<FImpl>())
{}
FSpatialScene::~FSpatialScene() = default;

int32 FSpatialScene::AddBody(const TSharedPtr<const FCollisionGeometry>& Geometry, const FTransform& Transform, const FSpatialBodyInfo& Info)
{
	// Other methods dereference the geometry without a check, so a body without one must not get
	// in. A refused body leaves the scene unchanged.
	if (!Geometry || Transform.ContainsNaN())
	{
		return INDEX_NONE;
	}
	// Since freed slots are used first, an index kept after RemoveBody may come to mean another
	// body.
	const int32 Index = Impl->FreeBodies.Num() > 0 ? Impl->FreeBodies.Pop() : Impl->Bodies.AddDefaulted();
	FBody& Body = Impl->Bodies[Index];
	Body.Transform = Transform;
	Body.Geometry = Geometry;
	Body.Info = Info;
	Body.Age = Impl->NextAge++;
	Body.bUsed = true;
	// Link reads the geometry, transform and info, so they must be set by now. The change listener
	// is not told of new bodies, only the area listener is.
	Impl->Link(Index);
	Impl->NotifyArea(Index);
	return Index;
}

void FSpatialScene::RemoveBody(int32 Index)
{
	if (Impl->Bodies.IsValidIndex(Index) && Impl->Bodies[Index].bUsed)
	{
		// The listeners run while the slot is still intact, since NotifyArea needs the geometry
		// and transform. The index becomes free for reuse only at the end, after the change
		// listener has dropped what it keeps under it.
		Impl->NotifyChange(Index, true);
		Impl->NotifyArea(Index);
		Impl->Unlink(Index);
		Impl->Bodies[Index] = FBody();
		Impl->FreeBodies.Add(Index);
	}
}

void FSpatialScene::MoveBody(int32 Index, const FTransform& Transform)
{
	if (Transform.ContainsNaN())
	{
		return;
	}
	FBody& Body = Impl->Bodies[Index];
	Impl->NotifyArea(Index);
	Body.Transform = Transform;
	Impl->NotifyArea(Index);
	// Unbounded bodies and those without elements are not in the tree, so a new transform is all
	// they need.
	if (Impl->Tree.Contains(Index) && !Impl->Tree.Holds(Index, Body.Geometry->GetBounds(Transform)))
	{
		Impl->Tree.Remove(Index);
		Impl->Tree.Insert(Index, FImpl::StoredBounds(Body));
	}
	// Comes last because the listener reads the new state. FRigidBodySimulation gets this call for
	// its own moves too, and recognizes them by finding its transform equal to the scene's.
	Impl->NotifyChange(Index);
}

void FSpatialScene::SetGeometry(int32 Index, const TSharedPtr<const FCollisionGeometry>& Geometry)
{
	// The old area must be reported before the geometry is replaced. The new geometry must not be
	// null, because Link dereferences it.
	Impl->NotifyArea(Index);
	Impl->Unlink(Index);
	Impl->Bodies[Index].Geometry = Geometry;
	Impl->Link(Index);
	Impl->NotifyArea(Index);
	Impl->NotifyChange(Index);
}

void FSpatialScene::SetInfo(int32 Index, const FSpatialBodyInfo& Info)
{
	// Reported on both sides of the change, since a new object type can take the body into or out
	// of the listener's mask.
	Impl->NotifyArea(Index);
	Impl->Bodies[Index].Info = Info;
	Impl->NotifyArea(Index);
	Impl->NotifyChange(Index);
}

// There is room for one listener, and a new one replaces it. Passing nullptr detaches it, as
// FRigidBodySimulation does in its destructor because its listener refers to itself.
void FSpatialScene::SetChangeListener(TFunction<void(int32, bool)> Listener) { Impl->ChangeListener = MoveTemp(Listener); }

void FSpatialScene::SetAreaListener(uint32 ObjectTypes, TFunction<void(const FBox&)> Listener)
{
	// The listener must be tested before MoveTemp empties it.
	Impl->AreaObjectTypes = Listener ? ObjectTypes : 0;
	Impl->AreaListener = MoveTemp(Listener);
}

// Goes by stored bounds only: it includes unbounded bodies wherever the box is, and movable ones
// that may be up to their extra room away from it. Function must not add or remove bodies, because
// the lists are being walked.
void FSpatialScene::ForEachBodyIn(const FBox& Box, TFunctionRef<void(int32)> Function) const
{
	for (const int32 Index : Impl->Unbounded)
	{
		Function(Index);
	}
	Impl->Tree.Search(Box, [&](int32 Index) { Function(Index); });
}

TSharedPtr<const FCollisionGeometry> FSpatialScene::GetSharedGeometry(int32 Index) const { return Impl->Bodies[Index].Geometry; }
// The reference points into the array of bodies, so it must not be kept across AddBody.
const FSpatialBodyInfo& FSpatialScene::GetInfo(int32 Index) const { return Impl->Bodies[Index].Info; }
FTransform FSpatialScene::GetTransform(int32 Index) const { return Impl->Bodies[Index].Transform; }
const FCollisionGeometry& FSpatialScene::GetGeometry(int32 Index) const { return *Impl->Bodies[Index].Geometry; }
int32 FSpatialScene::Num() const { return Impl->Bodies.Num() - Impl->FreeBodies.Num(); }
SIZE_T FSpatialScene::GetAllocatedSize() const { return Impl->Bodies.GetAllocatedSize() + Impl->FreeBodies.GetAllocatedSize() + Impl->Tree.GetAllocatedSize(); }

static void FinishRay(FSpatialHit& Hit, const FVector& Start, const FVector& Delta) { Hit.Location = Hit.ImpactPoint = Start + Delta * Hit.Time; }

bool FSpatialScene::LineTraceSingle(FSpatialHit& OutHit, const FVector& Start, const FVector& End, const FSpatialFilter& Filter) const
{
	const FVector Delta = End - Start;
	if (Start.ContainsNaN() || Delta.ContainsNaN())
	{
		return false;
	}
	const bool bFound = Impl->FindSingle(OutHit, Start, Delta, FVector::ZeroVector, Filter, [&](const FBody& Body, double MaxTime, FSpatialHit& Hit)
		{ return FNarrowPhase(Body, Start, Filter.bFindInitialOverlaps).RayCast(Delta, MaxTime, Hit); });
	if (bFound)
	{
		FinishRay(OutHit, Start, Delta);
	}
	return bFound;
}

bool FSpatialScene::LineTraceMulti(TArray<FSpatialHit>& OutHits, const FVector& Start, const FVector& End, const FSpatialFilter& Filter) const
{
	const FVector Delta = End - Start;
	// Cleared before the checks, so that a refused trace does not leave old hits behind.
	OutHits.Reset();
	if (Start.ContainsNaN() || Delta.ContainsNaN())
	{
		return false;
	}
	const bool bBlocked = Impl->FindMulti(OutHits, Start, Delta, FVector::ZeroVector, Filter, [&](const FBody& Body, double MaxTime, FSpatialHit& Hit)
		{ return FNarrowPhase(Body, Start, Filter.bFindInitialOverlaps).RayCast(Delta, MaxTime, Hit); });
	for (FSpatialHit& Hit : OutHits)
	{
		FinishRay(Hit, Start, Delta);
	}
	return bBlocked;
}

bool FSpatialScene::SweepSingle(FSpatialHit& OutHit, const FCollisionGeometry& Geometry, const FVector& Start, const FVector& End, const FQuat& Rotation,
	const FVector& Scale, const FSpatialFilter& Filter) const
{
	const FQueryShape Shape(Geometry, FTransform(Rotation, Start, Scale), Start);
	const FVector Delta = End - Start;
	if (Shape.Cores.Num() == 0 || Start.ContainsNaN() || Delta.ContainsNaN() || Rotation.ContainsNaN())
	{
		return false;
	}
	// The search follows the middle of the shape's bounds, which need not be at Start: a shape
	// centred 50 above its own origin is searched for from 50 higher. The extent grows by Skin so
	// that the tree does not drop bodies that the exact test would still count as touched.
	const bool bFound = Impl->FindSingle(OutHit, Start + Shape.Bounds.GetCenter(), Delta, Shape.Bounds.GetExtent() + FVector(ConvexQueries::Skin), Filter,
		[&](const FBody& Body, double MaxTime, FSpatialHit& Hit)
		{ return FNarrowPhase(Body, Start, Filter.bFindInitialOverlaps).Sweep(Shape, Delta, MaxTime, Hit); });
	if (bFound)
	{
		// This is where the shape's own origin stops, not the middle of its bounds.
		OutHit.Location = Start + Delta * OutHit.Time;
	}
	return bFound;
}

bool FSpatialScene::SweepMulti(TArray<FSpatialHit>& OutHits, const FCollisionGeometry& Geometry, const FVector& Start, const FVector& End,
	const FQuat& Rotation, const FVector& Scale, const FSpatialFilter& Filter) const
{
	const FQueryShape Shape(Geometry, FTransform(Rotation, Start, Scale), Start);
	const FVector Delta = End - Start;
	OutHits.Reset();
	if (Shape.Cores.Num() == 0 || Start.ContainsNaN() || Delta.ContainsNaN() || Rotation.ContainsNaN())
	{
		return false;
	}
	const bool bBlocked = Impl->FindMulti(OutHits, Start + Shape.Bounds.GetCenter(), Delta, Shape.Bounds.GetExtent() + FVector(ConvexQueries::Skin), Filter,
		[&](const FBody& Body, double MaxTime, FSpatialHit& Hit)
		{ return FNarrowPhase(Body, Start, Filter.bFindInitialOverlaps).Sweep(Shape, Delta, MaxTime, Hit); });
	for (FSpatialHit& Hit : OutHits)
	{
		Hit.Location = Start + Delta * Hit.Time;
	}
	return bBlocked;
}

bool FSpatialScene::OverlapMulti(
	TArray<FSpatialOverlap>& OutOverlaps, const FCollisionGeometry& Shape, const FTransform& Transform, const FSpatialFilter& Filter) const
{
	OutOverlaps.Reset();
	bool bBlocking = false;
	Impl->ForEachOverlap(Shape, Transform, Filter,
		[&](int32 Index, ESpatialResponse Response)
		{
			OutOverlaps.Add({ Index, Impl->Bodies[Index].GetRank(), Response == ESpatialResponse::Block });
			bBlocking |= Response == ESpatialResponse::Block;
			return true;
		});
	// Overlaps have no distance to sort by, so the rank alone makes their order independent of the
	// tree.
	std::sort(
		OutOverlaps.GetData(), OutOverlaps.GetData() + OutOverlaps.Num(), [](const FSpatialOverlap& A, const FSpatialOverlap& B) { return A.Rank < B.Rank; });
	return bBlocking;
}

bool FSpatialScene::OverlapAny(const FCollisionGeometry& Shape, const FTransform& Transform, const FSpatialFilter& Filter, bool bBlockingOnly) const
{
	bool bFound = false;
	Impl->ForEachOverlap(Shape, Transform, Filter,
		[&](int32, ESpatialResponse Response)
		{
			// A plain assignment is enough, because returning false on the first match prevents
			// further calls.
			bFound = !bBlockingOnly || Response == ESpatialResponse::Block;
			return !bFound;
		});
	return bFound;
}

// Tests one body without a filter, so its responses and flags play no part. The index must belong
// to a body in use.
bool FSpatialScene::OverlapBody(int32 Body, const FCollisionGeometry& Shape, const FTransform& Transform) const
{
	const FVector Origin = Transform.GetTranslation();
	return FNarrowPhase(Impl->Bodies[Body], Origin).Overlaps(FQueryShape(Shape, Transform, Origin));
}

// No filter applies here either. A start inside the body counts as a hit at time 0, and a hit is
// marked as blocking whatever the body's responses are.
bool FSpatialScene::LineTraceBody(int32 Index, FSpatialHit& OutHit, const FVector& Start, const FVector& End) const
{
	const FBody& Body = Impl->Bodies[Index];
	if (!FNarrowPhase(Body, Start).RayCast(End - Start, 1, OutHit))
	{
		return false;
	}
	OutHit.Body = Index;
	OutHit.Rank = Body.GetRank();
	OutHit.bBlocking = true;
	FinishRay(OutHit, Start, End - Start);
	return true;
}

// Sweeps against one body by the same rules as LineTraceBody. A geometry without cores gives no
// hit, since Sweep then has nothing to loop over.
bool FSpatialScene::SweepBody(int32 Index, FSpatialHit& OutHit, const FCollisionGeometry& Geometry, const FVector& Start, const FVector& End,
	const FQuat& Rotation, const FVector& Scale) const
{
	const FBody& Body = Impl->Bodies[Index];
	const FQueryShape Shape(Geometry, FTransform(Rotation, Start, Scale), Start);
	if (!FNarrowPhase(Body, Start).Sweep(Shape, End - Start, 1, OutHit))
	{
		return false;
	}
	OutHit.Body = Index;
	OutHit.Rank = Body.GetRank();
	OutHit.bBlocking = true;
	OutHit.Location = Start + (End - Start) * OutHit.Time;
	return true;
}

double FSpatialScene::DistanceToBody(int32 Index, const FVector& Point, FVector& OutClosest) const
{
	return Impl->Bodies[Index].Geometry->GetDistance(Impl->Bodies[Index].Transform, Point, &OutClosest);
}
