#pragma once

namespace Kovra
{
// The render lock guards gContext and everything that a frame may read. The main thread holds it from the start of a
// frame until its picture is shown; others take it for a moment to fill buffers and textures. A thread that holds it
// may take it again. Those who wait get it in turn, also when the main thread starts its next frame at once.
//
// Any thread. Creating objects (GraphicsDevice::Create...) needs no lock.

void EnterRenderLock();

/// Does nothing while the calling thread doesn't hold the lock.
void LeaveRenderLock();

bool HoldsRenderLock();

class RenderLockScope
{
public:
    RenderLockScope() { EnterRenderLock(); }
    ~RenderLockScope() { LeaveRenderLock(); }
    RenderLockScope(const RenderLockScope &) = delete;
    RenderLockScope &operator=(const RenderLockScope &) = delete;
};
}
