/*
 * Turns the copied collision of one tile into a block of Detour data. FColumns describes each
 * shape by planes and cuts the vertical line through each cell with them, which gives solid parts
 * with a bottom, a top and a walkable flag. AddSolids joins these and hands them to Recast as
 * spans, BuildPolygons derives regions, contours and polygons from them, and BuildNavTile packs
 * the result. FNavTileSource::Sort has to run on two sources before IsSameAs compares them, since
 * that goes index by index.
 */
#include "NavMesh/NavTile.h"

#include "Containers/StaticArray.h"

#include <DetourAlloc.h>
#include <DetourNavMesh.h>
#include <DetourNavMeshBuilder.h>
#include <Recast.h>
#include <algorithm>
#include <tuple>

namespace
{
	/** Half the height of a tile's area, which is practically unlimited. */
	constexpr double UnlimitedHeight = 1.e7;
	// Spans store their heights in this many bits, so 13 bits would allow heights up to 8191.
	constexpr int32 MaxSpanHeight = (1 << RC_SPAN_HEIGHT_BITS) - 1;

	/** A solid part of one column of cells. */
	struct FSolid
	{
		// Row times row length plus X. With 100 cells in a row, column 305 is X 5 and Y 3.
		int32 Column;
		// Stays at -UnlimitedHeight if nothing bounds the solid from below, as with ground.
		double Low;
		double High;
		bool bWalkable;

		// Join needs the order by column and then by Low. The other two members break ties, so the
		// order of the bodies does not influence the result.
		bool operator<(const FSolid& Other) const
		{
			return std::tie(Column, Low, High, bWalkable) < std::tie(Other.Column, Other.Low, Other.High, Other.bWalkable);
		}
	};

	/** Converts collision geometry into columns of cells. */
	class FColumns
	{
	public:
		// Keeps a reference to the source's settings, so the source has to outlive this object.
		// With a maximum slope of 45 degrees, a surface is walkable if its normal has a Z of at
		// least about 0.707.
		FColumns(const FNavTileSource& Source)
			: Settings(Source.Settings)
			, Area(Settings.GetArea(Source.Tile, true))
			, NumCells(Settings.TileCells + 2 * Settings.GetBorderCells())
			, MinWalkableZ(FMath::Cos(FMath::DegreesToRadians(double(Settings.AgentMaxSlope))))
		{
			for (const FNavTileBody& Body : Source.Bodies)
			{
				for (const FCollisionElement& Element : Body.Geometry->GetElements())
				{
					AddElement(Element, Body.Transform);
				}
			}
			std::sort(Solids.GetData(), Solids.GetData() + Solids.Num());
		}

		const FBox& GetArea() const { return Area; }
		int32 GetNumCells() const { return NumCells; }

		/**
		 * Returns the solid parts, and joins those that touch. If several end at the same height, the one with the highest top decides
		 * whether it is walkable.
		 */
		TArray<FSolid> Join(double Gap) const
		{
			TArray<FSolid> Joined;
			for (const FSolid& Solid : Solids)
			{
				// Since the solids are sorted, only the last joined one can touch the next. With a
				// gap of 5, the solids 0 to 100 and 104 to 200 become one from 0 to 200.
				if (Joined.Num() == 0 || Joined.Last().Column != Solid.Column || Solid.Low > Joined.Last().High + Gap)
				{
					Joined.Add(Solid);
					continue;
				}
				FSolid& Below = Joined.Last();
				if (Solid.High > Below.High + Gap)
				{
					Below.bWalkable = Solid.bWalkable;
				}
				else if (Solid.High >= Below.High - Gap)
				{
					// Tops within the gap count as equally high, and one walkable solid among them
					// is enough. A solid that ends further below is buried and changes nothing.
					Below.bWalkable |= Solid.bWalkable;
				}
				Below.High = FMath::Max(Below.High, Solid.High);
			}
			return Joined;
		}

	private:
		using FPlanes = TArray<FPlane, TInlineAllocator<32>>;

		/** Fills the space between some planes. With bLoose, also fills the cells that are only touched, so that thin walls are not lost. */
		void AddPlanes(const FPlanes& Planes, const FBox& Bounds, bool bLoose)
		{
			const double Cell = Settings.CellSize;
			// The clamp maps places outside of the area to its outermost cells. Shapes that lie
			// entirely outside are therefore dropped first, or they would be tested against those
			// cells.
			const auto GetCell = [&](double Place, double Start) { return int32(FMath::Clamp(std::floor((Place - Start) / Cell), 0.0, double(NumCells - 1))); };
			if (Bounds.Max.X < Area.Min.X || Bounds.Max.Y < Area.Min.Y || Bounds.Min.X > Area.Max.X || Bounds.Min.Y > Area.Max.Y)
			{
				return;
			}
			const int32 LastX = GetCell(Bounds.Max.X, Area.Min.X);
			const int32 LastY = GetCell(Bounds.Max.Y, Area.Min.Y);
			for (int32 Y = GetCell(Bounds.Min.Y, Area.Min.Y); Y <= LastY; ++Y)
			{
				for (int32 X = GetCell(Bounds.Min.X, Area.Min.X); X <= LastX; ++X)
				{
					// The reach is just under half a cell. With cells of 20, a wall from 20 to 25
					// fills the cell from 20 to 40, although its middle at 30 is outside. A wall
					// that ends exactly at 20 does not, because 10 - 9.99 is still positive.
					AddColumn(Planes, X, Y, bLoose ? 0.5 * Cell - 0.01 : 0.0);
				}
			}
		}

		// Starts with an unlimited vertical line and lets each plane cut off what lies on its
		// outer side.
		void AddColumn(const FPlanes& Planes, int32 X, int32 Y, double Reach)
		{
			const FVector Middle(Area.Min.X + (X + 0.5) * Settings.CellSize, Area.Min.Y + (Y + 0.5) * Settings.CellSize, 0.0);
			FSolid Solid = { Y * NumCells + X, -UnlimitedHeight, UnlimitedHeight, false };
			for (const FPlane& Plane : Planes)
			{
				// The distance at height zero, less what the plane gains if the point moves by
				// Reach along both axes towards the solid.
				const double Outside = Plane.PlaneDot(Middle) - (FMath::Abs(Plane.X) + FMath::Abs(Plane.Y)) * Reach;
				// A vertical plane has no height on the line. It either rules out the whole column
				// or does not limit it.
				if (FMath::Abs(Plane.Z) < 1.e-6)
				{
					if (Outside > 1.e-6)
					{
						return;
					}
				}
				else if (const double Height = -Outside / Plane.Z; Plane.Z < 0.0)
				{
					// The height solves Outside + Z * Height = 0, so a level plane at 50 gives
					// -(-50) / 1 = 50. Planes that face down limit the bottom, and the highest of
					// them counts.
					Solid.Low = FMath::Max(Solid.Low, Height);
				}
				else if (Height < Solid.High)
				{
					Solid.High = Height;
					// The lowest plane that faces up forms the top, so its slope alone decides.
					Solid.bWalkable = Plane.Z >= MinWalkableZ;
				}
			}
			// Drops columns that the planes miss, and those without a top, on which nothing could
			// stand.
			if (Solid.High > Solid.Low && Solid.High < UnlimitedHeight)
			{
				Solids.Add(Solid);
			}
		}

		/** Adds a plane that is given in a local space, by a point on it and its outward normal. */
		static void AddPlane(FPlanes& Planes, const FTransform& Place, const FVector& Point, const FVector& Normal)
		{
			// Normals are divided by the scale, or they would not stay perpendicular to a surface
			// that is stretched unevenly. A scale of 2 along X turns the direction (1, 1, 0) into
			// (0.5, 1, 0) before it is normalised.
			const FVector Scaled = Place.GetRotation().RotateVector(Normal * FTransform::GetSafeScaleReciprocal(Place.GetScale3D()));
			Planes.Add(FPlane(Place.TransformPosition(Point), Scaled.GetSafeNormal(1.e-30)));
		}

		void AddElement(const FCollisionElement& Element, const FTransform& Body)
		{
			const FTransform Place = FTransform(Element.Rotation, Element.Center) * Body;
			FPlanes Planes;
			switch (Element.Kind)
			{
			case ECollisionElement::Box:
				for (int32 Axis = 0; Axis < 3; ++Axis)
				{
					FVector Normal = FVector::ZeroVector;
					Normal[Axis] = 1.0;
					// Size holds half extents, so the two planes of an axis lie at plus and minus
					// that size.
					AddPlane(Planes, Place, Normal * Element.Size[Axis], Normal);
					AddPlane(Planes, Place, -Normal * Element.Size[Axis], -Normal);
				}
				break;
			case ECollisionElement::Convex:
				for (const FPlane& Face : Element.Hull->GetFaces())
				{
					AddPlane(Planes, Place, Face.GetNormal() * Face.W, Face.GetNormal());
				}
				break;
			case ECollisionElement::Sphere:
			case ECollisionElement::Capsule: AddRoundPlanes(Planes, Element, Place); break;
			case ECollisionElement::Plane:
				AddPlane(Planes, Place, FVector::ZeroVector, FVector::UpVector);
				// A plane has no bounds, so the whole area of the tile is filled below it.
				AddPlanes(Planes, Area, false);
				return;
			// Size serves as the scale of the field's points here. The height field adds its own
			// columns, so the common call below is skipped.
			case ECollisionElement::HeightField: AddGround(*Element.HeightField, FTransform(Element.Rotation, Element.Center, Element.Size) * Body); return;
			}
			// A geometry made of just this element provides its bounds in the world.
			AddPlanes(Planes, FCollisionGeometry::Make({ Element })->GetBounds(Body), true);
		}

		/** Encloses a sphere or a capsule in planes that touch it from 26 sides. */
		static void AddRoundPlanes(FPlanes& Planes, const FCollisionElement& Element, const FTransform& Place)
		{
			const double Radius = Element.Size.X;
			// Size.Z includes the round end, so a capsule with a Size.Z of 90 and a radius of 30
			// has a line of 60 to each side of its centre.
			const double HalfLine = Element.Kind == ECollisionElement::Capsule ? FMath::Max(Element.Size.Z - Radius, 0.0) : 0.0;
			for (int32 Side = 0; Side < 27; ++Side)
			{
				// Reads the number as three digits of base 3, each shifted to the range from -1 to
				// 1. Side 5 gives (1, 0, -1), and side 13 gives zero and is skipped.
				const FVector Normal = FVector(Side % 3 - 1, Side / 3 % 3 - 1, Side / 9 - 1).GetSafeNormal();
				if (!Normal.IsZero())
				{
					// The sign moves the point of contact to the upper or lower end of the
					// capsule. Level normals stay at the middle.
					AddPlane(Planes, Place, Normal * Radius + FVector(0.0, 0.0, FMath::Sign(Normal.Z) * HalfLine), Normal);
				}
			}
		}

		/** Fills everything below a height field. */
		void AddGround(const FHeightField& Field, const FTransform& Place)
		{
			// The points of a field lie at whole numbers in its local space, so the transformed
			// area directly gives the range of squares to visit.
			const FBox Local = Area.InverseTransformBy(Place);
			// A row of 5 points has 4 squares, so the last valid index is Num - 2.
			const auto GetPoint = [](double Where, int32 Num) { return int32(FMath::Clamp(std::floor(Where), 0.0, double(Num - 2))); };
			const int32 LastX = GetPoint(Local.Max.X, Field.GetNumX());
			const int32 LastY = GetPoint(Local.Max.Y, Field.GetNumY());
			for (int32 Y = GetPoint(Local.Min.Y, Field.GetNumY()); Y <= LastY; ++Y)
			{
				for (int32 X = GetPoint(Local.Min.X, Field.GetNumX()); X <= LastX; ++X)
				{
					FVector Triangles[2][3];
					Field.GetTriangles(X, Y, Triangles);
					for (FVector(&Triangle)[3] : Triangles)
					{
						AddGroundTriangle(Triangle, Place);
					}
				}
			}
		}

		// Makes a prism from the triangle, with three vertical sides and no bottom. The corners
		// are overwritten with their places in the world.
		void AddGroundTriangle(FVector (&Triangle)[3], const FTransform& Place)
		{
			FBox Bounds(ForceInit);
			for (FVector& Point : Triangle)
			{
				Point = Place.TransformPosition(Point);
				Bounds += Point;
			}
			FVector Normal = FVector::CrossProduct(Triangle[1] - Triangle[0], Triangle[2] - Triangle[0]).GetSafeNormal(1.e-30);
			// The winding, or a mirroring scale, may turn the normal down, but the top has to face
			// up.
			Normal *= Normal.Z < 0.0 ? -1.0 : 1.0;
			FPlanes Planes = { FPlane(Triangle[0], Normal) };
			for (int32 Corner = 0; Corner < 3; ++Corner)
			{
				const FVector& Start = Triangle[Corner];
				const FVector Edge = Triangle[(Corner + 1) % 3] - Start;
				FVector Outward = FVector(Edge.Y, -Edge.X, 0.0).GetSafeNormal(1.e-30);
				// Turns the side away from the third corner, whatever the winding is.
				Outward *= (Outward | (Triangle[(Corner + 2) % 3] - Start)) > 0.0 ? -1.0 : 1.0;
				Planes.Add(FPlane(Start, Outward));
			}
			// Neighbouring triangles share their edges, and a cell whose middle lies on one is
			// filled by both, so no reach is needed to close gaps.
			AddPlanes(Planes, Bounds, false);
		}

		// Members are initialised in this order, and the next three read Settings, so it has to
		// stay first.
		const FNavTileSettings& Settings;
		const FBox Area;
		const int32 NumCells;
		const double MinWalkableZ;
		TArray<FSolid> Solids;
	};

	/** Runs the steps of Recast, and owns the memory that they need. */
	struct FRecastBuild
	{
		// False turns off Recast's log and timers.
		rcContext Context{ false };
		rcHeightfield* Heights = rcAllocHeightfield();
		rcCompactHeightfield* Open = rcAllocCompactHeightfield();
		rcContourSet* Contours = rcAllocContourSet();
		rcPolyMesh* Mesh = rcAllocPolyMesh();
		rcPolyMeshDetail* Detail = rcAllocPolyMeshDetail();

		// Runs on each way out of BuildNavTile, so steps that fail can simply return.
		~FRecastBuild()
		{
			rcFreeHeightField(Heights);
			rcFreeCompactHeightfield(Open);
			rcFreeContourSet(Contours);
			rcFreePolyMesh(Mesh);
			rcFreePolyMeshDetail(Detail);
		}
	};

	// Must differ from RC_NULL_AREA, which marks cells that cannot be walked on.
	constexpr uint8 DefaultAreaID = 1;

	// May raise the cell height in Settings, so later steps have to use the same object. Returns
	// false if the tile has no solids.
	bool AddSolids(FRecastBuild& Build, const FColumns& Columns, FNavTileSettings& Settings)
	{
		const TArray<FSolid> Solids = Columns.Join(0.5 * Settings.CellHeight);
		double Lowest = UnlimitedHeight;
		double Highest = -UnlimitedHeight;
		for (const FSolid& Solid : Solids)
		{
			// Ground has no bottom, so its top counts instead. Otherwise the range would reach
			// down to the unlimited height and make the cells huge.
			Lowest = FMath::Min(Lowest, Solid.Low > -UnlimitedHeight ? Solid.Low : Solid.High);
			Highest = FMath::Max(Highest, Solid.High);
		}
		if (Solids.Num() == 0)
		{
			return false;
		}
		// The margin below gives ground some thickness after its bottom is clamped to zero. The
		// margin above leaves room for an agent on the highest top.
		Lowest -= 2.0 * Settings.CellHeight;
		Highest += Settings.AgentHeight + 2.0 * Settings.CellHeight;
		// Recast limits the number of cells in a column, so a very high tile gets higher cells.
		Settings.CellHeight = FMath::Max(Settings.CellHeight, float((Highest - Lowest) / (MaxSpanHeight - 1)));

		FRecastVector Min(FVector(Columns.GetArea().Min.X, Columns.GetArea().Min.Y, Lowest));
		FRecastVector Max(FVector(Columns.GetArea().Max.X, Columns.GetArea().Max.Y, Highest));
		if (!rcCreateHeightfield(
				&Build.Context, *Build.Heights, Columns.GetNumCells(), Columns.GetNumCells(), Min, Max, Settings.CellSize, Settings.CellHeight))
		{
			return false;
		}
		for (const FSolid& Solid : Solids)
		{
			const int32 Low = FMath::Clamp(int32(std::floor((Solid.Low - Lowest) / Settings.CellHeight)), 0, MaxSpanHeight - 1);
			// Tops round up, but the 0.01 keeps a rounding error from adding a cell. With cells of
			// 10, a top at 100.05 gives 10 and one at 103 gives 11. A span is at least one cell
			// high.
			const int32 High = FMath::Clamp(int32(std::ceil((Solid.High - Lowest) / Settings.CellHeight - 0.01)), Low + 1, MaxSpanHeight);
			rcAddSpan(&Build.Context, *Build.Heights, Solid.Column % Columns.GetNumCells(), Solid.Column / Columns.GetNumCells(), uint16(Low), uint16(High),
				Solid.bWalkable ? DefaultAreaID : RC_NULL_AREA, 1);
		}
		return true;
	}

	// Handles either the holes or the other areas, so that the erosion can run between the two
	// calls. Recast does not change cells that are already unwalkable, so a later area cannot
	// reopen a hole.
	void MarkModifiers(FRecastBuild& Build, const TArray<FNavTileModifier>& Modifiers, bool bHoles)
	{
		for (const FNavTileModifier& Modifier : Modifiers)
		{
			if ((Modifier.AreaID == RC_NULL_AREA) == bHoles)
			{
				rcMarkBoxArea(&Build.Context, FRecastVector(Modifier.Box.Min), FRecastVector(Modifier.Box.Max), Modifier.AreaID, *Build.Open);
			}
		}
	}

	bool BuildPolygons(FRecastBuild& Build, const FNavTileSource& Source, const FNavTileSettings& Settings)
	{
		rcContext* const Context = &Build.Context;
		// Height and radius round up and the step rounds down, so the cells never promise an agent
		// more room than it has. A radius of 34 with cells of 20 becomes 2 cells, and a step of 45
		// with cells of 10 becomes 4.
		const int32 WalkableHeight = FMath::CeilToInt(Settings.AgentHeight / Settings.CellHeight);
		const int32 WalkableClimb = FMath::FloorToInt(Settings.AgentMaxStepHeight / Settings.CellHeight);
		const int32 WalkableRadius = FMath::CeilToInt(Settings.AgentRadius / Settings.CellSize);
		const float SquareCell = FMath::Square(Settings.CellSize);

		// This filter can make spans walkable, so it runs before the two that remove ledges and
		// places that are too low.
		rcFilterLowHangingWalkableObstacles(Context, WalkableClimb, *Build.Heights);
		rcFilterLedgeSpans(Context, WalkableHeight, WalkableClimb, *Build.Heights);
		rcFilterWalkableLowHeightSpans(Context, WalkableHeight, *Build.Heights);
		if (!rcBuildCompactHeightfield(Context, WalkableHeight, WalkableClimb, *Build.Heights, *Build.Open) || Build.Open->spanCount == 0)
		{
			return false;
		}
		// An agent keeps its distance from a hole, but may stand with one foot in another area.
		MarkModifiers(Build, Source.Modifiers, true);
		rcErodeWalkableArea(Context, WalkableRadius, *Build.Open);
		MarkModifiers(Build, Source.Modifiers, false);

		// Each step reads the result of the one before, and the chain stops at the first that
		// fails or leaves nothing. Region sizes are converted to numbers of cells, so an area of
		// 10000 with cells of 20 is 25 cells. No regions are built in the border, which only lets
		// the tile's edge take the ground beyond it into account.
		return rcBuildDistanceField(Context, *Build.Open)
			&& rcBuildRegions(
				Context, *Build.Open, Settings.GetBorderCells(), int32(Settings.MinRegionArea / SquareCell), int32(Settings.MergeRegionSize / SquareCell))
			&& rcBuildContours(Context, *Build.Open, Settings.MaxSimplificationError, 0, *Build.Contours) && Build.Contours->nconts > 0
			&& rcBuildPolyMesh(Context, *Build.Contours, DT_VERTS_PER_POLYGON, *Build.Mesh) && Build.Mesh->npolys > 0
			&& rcBuildPolyMeshDetail(Context, *Build.Mesh, *Build.Open, Settings.CellSize * 6.f, Settings.CellHeight, *Build.Detail);
	}
}

// With a tile size of 1000, the tile (-1, 2) spans X from -1000 to 0 and Y from 2000 to 3000. A
// border of 100 widens each side by that much.
FBox FNavTileSettings::GetArea(const FIntPoint& Tile, bool bWithBorder) const
{
	const double Border = bWithBorder ? double(GetBorderCells()) * CellSize : 0.0;
	const FVector Min(Tile.X * GetTileSize() - Border, Tile.Y * GetTileSize() - Border, -UnlimitedHeight);
	return FBox(Min, FVector(Min.X + GetTileSize() + 2.0 * Border, Min.Y + GetTileSize() + 2.0 * Border, UnlimitedHeight));
}

// Gives the bodies an order that depends on their contents. The address of the geometry decides
// last, so the order holds only within one run of the program.
void FNavTileSource::Sort()
{
	const auto GetKey = [](const FNavTileBody& Body)
	{
		const FVector Place = Body.Transform.GetTranslation();
		const FQuat Rotation = Body.Transform.GetRotation();
		const FVector Scale = Body.Transform.GetScale3D();
		return std::make_tuple(Place.X, Place.Y, Place.Z, Rotation.X, Rotation.Y, Rotation.Z, Rotation.W, Scale.X, Scale.Y, Scale.Z, Body.Geometry.Get());
	};
	std::sort(Bodies.GetData(), Bodies.GetData() + Bodies.Num(), [&](const FNavTileBody& A, const FNavTileBody& B) { return GetKey(A) < GetKey(B); });
}

// Compares geometry by address and transforms with a small tolerance. The tile and the settings
// are not compared, so both sources have to agree in them.
bool FNavTileSource::IsSameAs(const FNavTileSource& Other) const
{
	if (Bodies.Num() != Other.Bodies.Num() || Modifiers != Other.Modifiers)
	{
		return false;
	}
	for (int32 Index = 0; Index < Bodies.Num(); ++Index)
	{
		if (Bodies[Index].Geometry != Other.Bodies[Index].Geometry || !Bodies[Index].Transform.Equals(Other.Bodies[Index].Transform, 1.e-3))
		{
			return false;
		}
	}
	return true;
}

FNavTileData::FNavTileData(FNavTileData&& Other)
	: Memory(Other.Memory)
	, Size(Other.Size)
	, bIsTooComplex(Other.bIsTooComplex)
{
	// Forgets the memory without freeing it, so that it has only one owner.
	Other.Release();
}

FNavTileData& FNavTileData::operator=(FNavTileData&& Other)
{
	// The old memory moves to Other, whose destructor frees it.
	Swap(Memory, Other.Memory);
	Swap(Size, Other.Size);
	Swap(bIsTooComplex, Other.bIsTooComplex);
	return *this;
}

FNavTileData::~FNavTileData() { dtFree(Memory); }

// The caller becomes the owner, and has to free the memory with dtFree or give it to Detour.
uint8* FNavTileData::Release()
{
	uint8* const Released = Memory;
	Memory = nullptr;
	Size = 0;
	return Released;
}

// Returns empty data if the tile has no walkable ground or a step fails.
FNavTileData BuildNavTile(const FNavTileSource& Source)
{
	FNavTileData Data;
	// A copy, because AddSolids may raise the cell height, which the polygons and the parameters
	// below have to share.
	FNavTileSettings Settings = Source.Settings;
	FRecastBuild Build;
	if (!AddSolids(Build, FColumns(Source), Settings) || !BuildPolygons(Build, Source, Settings))
	{
		return Data;
	}

	for (int32 Polygon = 0; Polygon < Build.Mesh->npolys; ++Polygon)
	{
		// Detour's filter passes only polygons with some flag set, and MakeFilter excludes areas
		// by this bit. Area 1 gets the flag 2. The flags have 16 bits, so areas must stay below
		// 16.
		Build.Mesh->flags[Polygon] = uint16(1u << Build.Mesh->areas[Polygon]);
	}
	// What is not set stays zero, which means no extra links and layer 0, where Replace looks for
	// the old tile.
	dtNavMeshCreateParams Params = {};
	Params.verts = Build.Mesh->verts;
	Params.vertCount = Build.Mesh->nverts;
	Params.polys = Build.Mesh->polys;
	Params.polyFlags = Build.Mesh->flags;
	Params.polyAreas = Build.Mesh->areas;
	Params.polyCount = Build.Mesh->npolys;
	Params.nvp = Build.Mesh->nvp;
	Params.detailMeshes = Build.Detail->meshes;
	Params.detailVerts = Build.Detail->verts;
	Params.detailVertsCount = Build.Detail->nverts;
	Params.detailTris = Build.Detail->tris;
	Params.detailTriCount = Build.Detail->ntris;
	Params.tileX = Source.Tile.X;
	Params.tileY = Source.Tile.Y;
	std::copy(Build.Mesh->bmin, Build.Mesh->bmin + 3, Params.bmin);
	std::copy(Build.Mesh->bmax, Build.Mesh->bmax + 3, Params.bmax);
	Params.walkableHeight = Settings.AgentHeight;
	Params.walkableRadius = Settings.AgentRadius;
	Params.walkableClimb = Settings.AgentMaxStepHeight;
	Params.cs = Settings.CellSize;
	Params.ch = Settings.CellHeight;
	Params.buildBvTree = true;
	// The limit is tested first, so no data is created for a mesh whose polygon numbers would not
	// fit into a reference. The flag is also set if Detour cannot create the data.
	Data.bIsTooComplex = Build.Mesh->npolys > Settings.MaxPolygons || !dtCreateNavMeshData(&Params, &Data.Memory, &Data.Size);
	return Data;
}
