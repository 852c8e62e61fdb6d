#include "base/log.h"
#include "px/gtk/window_canvas.h"
#include "px/gtk/window_signals.h"

#include <epoxy/gl.h>

#include <utility>

namespace
{

constexpr int row_alignment = 32; // pixels

// Four vertices without attributes make a quad over the whole view.
constexpr char vertex_shader[] = R"(#version 150
out vec2 place;
void main()
{
    place = vec2(gl_VertexID & 1, gl_VertexID >> 1);
    gl_Position = vec4(2.0 * place.x - 1.0, 1.0 - 2.0 * place.y, 0.0, 1.0);
})";

// Those who write pixels themselves leave any alpha behind.
constexpr char fragment_shader[] = R"(#version 150
uniform sampler2D picture;
in vec2 place;
out vec4 pixel;
void main()
{
    pixel = vec4(texture(picture, place).rgb, 1.0);
})";

void attach_shader(GLuint program, GLenum kind, const char* source)
{
    const GLuint shader = glCreateShader(kind);
    glShaderSource(shader, 1, &source, nullptr);
    glCompileShader(shader);
    glAttachShader(program, shader);
    glDeleteShader(shader);
}

class opengl_canvas final : public window_canvas
{
public:
    opengl_canvas(px_window_t* window, GtkGLArea* area) : window(window), area(area) {}

    // False when the driver cannot do what is needed.
    bool prepare();
    void invalidate(recti changed) override;

private:
    static void on_unrealize(GtkGLArea* area, opengl_canvas* self);
    void render();
    void allocate(vector2i size);
    void repaint(std::vector<recti> changed);

    px_window_t* const window;
    GtkGLArea* const area;
    std::vector<recti> dirty; // GTK does not tell an OpenGL area what is to be painted

    GLuint program = 0, vertices = 0, texture = 0;
    pixel_memory pixels;
    px_pixel_buffer buffer; // over those pixels, and of the texture's size
};

bool opengl_canvas::prepare()
{
    if (gtk_gl_area_get_error(area))
        return false;
    gtk_gl_area_make_current(area);
    if (!epoxy_is_desktop_gl() || epoxy_gl_version() < 32)
        return false;

    program = glCreateProgram();
    attach_shader(program, GL_VERTEX_SHADER, vertex_shader);
    attach_shader(program, GL_FRAGMENT_SHADER, fragment_shader);
    glLinkProgram(program);
    GLint linked = GL_FALSE;
    glGetProgramiv(program, GL_LINK_STATUS, &linked);
    if (!linked)
        return false;

    glGenVertexArrays(1, &vertices);
    glGenTextures(1, &texture);
    glBindTexture(GL_TEXTURE_2D, texture);
    for (GLenum filter : { GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER })
        glTexParameteri(GL_TEXTURE_2D, filter, GL_LINEAR);
    for (GLenum wrap : { GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T })
        glTexParameteri(GL_TEXTURE_2D, wrap, GL_CLAMP_TO_EDGE);

    // Connected directly, since it comes when the window is no longer open.
    g_signal_connect(area, "unrealize", G_CALLBACK(on_unrealize), this);
    connect_signal(window, area, "render", [this](GdkGLContext*) {
        render();
        return true;
    });
    return true;
}

void opengl_canvas::invalidate(recti changed)
{
    add_paint_area(&dirty, changed);
    gtk_widget_queue_draw_area(GTK_WIDGET(area), changed.x1, changed.y1, changed.width(), changed.height());
}

void opengl_canvas::on_unrealize(GtkGLArea* area, opengl_canvas* self)
{
    gtk_gl_area_make_current(area);
    glDeleteTextures(1, &self->texture);
    glDeleteVertexArrays(1, &self->vertices);
    glDeleteProgram(self->program);
}

void opengl_canvas::render()
{
    const recti view = view_bounds(window);
    const int scale = paint_scale(window);
    glBindTexture(GL_TEXTURE_2D, texture);
    if (const vector2i size{ view.width() * scale, view.height() * scale };
        size != vector2i{ buffer.width, buffer.height })
    {
        allocate(size);
        dirty = { view };
    }
    repaint(std::exchange(dirty, {}));

    glUseProgram(program);
    glBindVertexArray(vertices);
    glDrawArrays(GL_TRIANGLE_STRIP, 0, 4);
}

void opengl_canvas::allocate(vector2i size)
{
    const int stride = (size.x + row_alignment - 1) / row_alignment * row_alignment;
    pixels = allocate_pixels(size_t(stride) * size.y);
    buffer = { pixels.get(), size.x, size.y, stride };
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, size.x, size.y, 0, GL_BGRA, GL_UNSIGNED_BYTE, nullptr);
}

void opengl_canvas::repaint(std::vector<recti> changed)
{
    for (recti& r : changed)
        r = intersect(r, view_bounds(window));
    std::erase_if(changed, [](recti r) { return r.empty(); });
    paint_window(window, buffer, changed);

    const int scale = paint_scale(window);
    glPixelStorei(GL_UNPACK_ROW_LENGTH, buffer.stride);
    for (const recti& r : changed)
    {
        const int x = r.x1 * scale, y = r.y1 * scale;
        glTexSubImage2D(GL_TEXTURE_2D, 0, x, y, r.width() * scale, r.height() * scale, GL_BGRA, GL_UNSIGNED_BYTE,
                        buffer.pixels + ptrdiff_t(y) * buffer.stride + x);
    }
}

} // namespace

std::unique_ptr<window_canvas> make_opengl_canvas(px_window_t* window)
{
    GtkWidget* area = gtk_gl_area_new();
    gtk_container_add(GTK_CONTAINER(window->view), area);
    gtk_widget_show(area);
    gtk_widget_realize(area);

    auto canvas = std::make_unique<opengl_canvas>(window, GTK_GL_AREA(area));
    if (canvas->prepare())
        return canvas;
    log_helper() << "OpenGL is not available, drawing the window without it";
    gtk_widget_destroy(area);
    return nullptr;
}
